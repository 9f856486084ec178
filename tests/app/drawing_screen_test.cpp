// The parts of the drawing screen where work could get lost or the application could hang.

#include <sys/resource.h>

#include <QDir>
#include <csignal>

#include "document/engine_images.h"
#include "engine/engine.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "tests/app/application_stage.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/brush_settings.h"

namespace {

TEST(Pause, EveryRequestIsAnsweredOnce) {
  Stage stage;
  auto pause = make<PauseOverlay>(stage.root());
  QString said;
  auto say = [&](char what) { return [&said, what] { said += what; }; };
  auto overlays = [&] { return stage.root().subviews().size(); };

  pause->resume(say('a'));  // nobody asked for it
  EXPECT_EQ(said, "a");
  pause->pause(say('b'));
  EXPECT_EQ(said, "a") << "waits until the overlay is there";
  stage.step(0.1);
  EXPECT_NE(stage.root().hitTest({100, 100}), &stage.root()) << "no touch gets through while it comes";
  stage.step(0.2);
  pause->pause(say('c'));  // one within the other
  pause->resume(say('d'));
  EXPECT_EQ(said, "abcd");
  EXPECT_TRUE(pause->isPaused());
  pause->resume(say('e'));
  pause->pause(say('f'));  // while the old overlay fades
  stage.step(0.3);
  EXPECT_EQ(said.size(), 6);
  EXPECT_EQ(overlays(), 1);
  pause->resume(say('g'));
  stage.step(0.1);
  EXPECT_NE(stage.root().hitTest({100, 100}), &stage.root()) << "nor while it goes";
  stage.step(0.2);
  EXPECT_EQ(overlays(), 0);

  pause->setCantPause(true);
  pause->pause(say('h'));
  EXPECT_EQ(said.right(1), "h") << "at once";
  EXPECT_EQ(overlays(), 0);
  pause->setCantPause(false);
  pause->resume(say('i'));
  EXPECT_EQ(said.size(), 9);
  EXPECT_FALSE(pause->isPaused());
}

TEST(MessagesTest, TheSameTextIsNotPiledUp) {
  Stage stage;
  Messages messages;
  const auto before = stage.root().subviews().size();
  for (int i = 0; i < 3; ++i) messages.tell({.text = "The disk is full."});
  EXPECT_EQ(stage.root().subviews().size(), before + 1);
  messages.tell({.text = "Something else."});
  EXPECT_EQ(stage.root().subviews().size(), before + 2);
}

TEST(Layout, NothingLiesOverAnythingElse) {
  for (const bool colorBar : {false, true}) {
    const ScreenLayout place = layoutScreen({.colorBarShown = colorBar});
    const QRectF screen(0, 0, colorBar ? 974 : 1024, 768);
    const QList<QRectF> controls{place.hideAll, place.palette, place.undo, place.redo,
                                 place.gallery, place.layers,  place.more, place.layersPanel};
    for (int i = 0; i < controls.size(); ++i) {
      EXPECT_TRUE(screen.contains(controls[i])) << i;
      for (int other = 0; other < i; ++other) EXPECT_FALSE(controls[i].intersects(controls[other])) << i << other;
    }
    const int tools = int(kTray.size());
    EXPECT_FALSE(toolFrame(tools - 1).intersects(place.colorButton));
  }
}

struct GreyButtons : ApplicationStage {};

TEST_F(GreyButtons, StayGreyWhenTheyAreTapped) {
  for (const Idiom device : {Idiom::Tablet, Idiom::Phone}) {
    idiom = device;
    start();
    const QImage untouched = stage->photo();
    for (const char* button : {"undo", "redo"})
      if (stage->find(button)) tap(button);
    EXPECT_TRUE(stage->photo() == untouched) << int(device);
    paint({{100, 200}, {250, 200}});
    tap("undo");
    tap("undo");
    EXPECT_FALSE(Engine_CanUndo());
    tap("redo");
    EXPECT_TRUE(Engine_CanUndo());
    tap("undo");
    tap("redo");
    EXPECT_FALSE(Engine_CanRedo());
    end();
  }
}

TEST_F(GreyButtons, ALayersIconsStayGreyWhenTheFingerThinksAgain) {
  start();
  tap("layers");
  const QImage open = stage->photo();
  for (const char* button : {"layer.blending", "layer.lock"}) {
    const QPointF place = stage->place(button);
    stage->window().touch(1, Phase::Began, place);
    stage->window().touch(1, Phase::Cancelled, place);
    wait(0.5);
    EXPECT_TRUE(stage->photo() == open) << button;
  }
}

struct Presets : ApplicationStage {
  void SetUp() override { start(); }
  float opacity() { return QuilloraSettings::sharedSettings()->record(screen().previousPreset()).opacity; }
  void load(const char* name) { screen().loadPreset(name, true); }
};

TEST_F(Presets, SurviveEveryOrderOfLoading) {
  load("marker.02");
  const float usual = opacity();
  EXPECT_GT(usual, 0);
  for (const char* name : {"marker.02", "pen.01", "marker.02", "missing", "marker.02", "cutter", "marker.02"}) {
    load(name);
    EXPECT_EQ(screen().quilloraView()->isCutting(), QString(name) == "cutter") << name;
  }
  EXPECT_EQ(screen().currentPreset().bare, "marker.02");
  EXPECT_EQ(opacity(), usual);
  load("missing");
  EXPECT_EQ(screen().currentPreset().bare, "marker.02") << "the old brush stays";
  const QImage blank = canvas();
  paint({{300, 300}, {500, 300}});
  const QImage painted = canvas();
  EXPECT_NE(painted, blank);

  screen().eraseColor();
  paint({{300, 300}, {500, 300}});
  const QImage erased = canvas();
  EXPECT_NE(erased, painted);
  load("marker.01");  // another brush paints again
  paint({{300, 300}, {500, 300}});
  EXPECT_NE(canvas(), erased);
}

TEST_F(Presets, ATapWithAFillingPresetFillsTheArea) {
  load("marker.02");
  paint({{260, 300}, {600, 300}, {600, 600}, {300, 600}, {300, 260}});
  for (const char* button : {"tool.decal", "tool.decal", "pattern.fill"}) tap(button);
  screen().popAllBoxAndMenu(false);
  const QColor inside = canvas().pixelColor(450, 450), outside = canvas().pixelColor(800, 450);
  tap(450, 450, 1);
  EXPECT_NE(canvas().pixelColor(450, 450), inside);
  EXPECT_EQ(canvas().pixelColor(800, 450), outside);
  screen().undo();
  wait(0.3);
  stage->drag({{592, 450}, {600, 450}}, 0.1);  // onto the line
  wait(1);
  EXPECT_NE(canvas().pixelColor(450, 450), inside) << "it fills where it landed";
}

// Who taps on "redo" again and again looks at the drawing, not at the button.
TEST_F(Presets, TapsWhereAButtonHasJustGoneLeaveNoMark) {
  const auto touch = [&](QPointF from, QPointF to, TouchKind kind) {
    stage->window().touch(1, Phase::Began, from, {.kind = kind});
    stage->step(0.05);
    stage->window().touch(1, Phase::Moved, to, {.kind = kind});
    stage->step(0.05);
    stage->window().touch(1, Phase::Ended, to, {.kind = kind});
    wait(0.4);
  };
  const std::pair<const char*, std::function<void()>> tools[] = {
      {"a pen", [&] { tap("tool.pen"); }}, {"a bucket", [&] {
                                              for (const char* button : {"tool.decal", "tool.decal", "pattern.fill"})
                                                tap(button);
                                              screen().popAllBoxAndMenu(false);
                                            }}};
  for (const auto& [name, take] : tools) {
    tap("tool.pencil");
    paint({{300, 300}, {500, 300}});
    take();
    const QImage painted = canvas();
    QPointF redo;
    for (const TouchKind kind : {TouchKind::Finger, TouchKind::Mouse, TouchKind::Pen}) {
      screen().undo();
      wait(1);
      redo = stage->place("redo");
      for (int taps = 0; taps < 4; ++taps) touch(redo, redo + QPointF(1, 0), kind);
      EXPECT_TRUE(canvas() == painted) << name << ", " << int(kind);
    }
    wait(1);
    touch(redo, redo, TouchKind::Finger);
    EXPECT_FALSE(canvas() == painted) << "later it is meant";
  }

  load("marker.02");
  paint({{300, 300}, {500, 300}});
  const QImage painted = canvas();
  screen().undo();
  wait(0.3);
  const QPointF redo = stage->place("redo");
  for (int dots = 0; dots < 6; ++dots)
    touch(redo + QPointF(15 * dots, 0), redo + QPointF(15 * dots, 0), TouchKind::Mouse);
  EXPECT_TRUE(Engine_CanUndo());
  EXPECT_FALSE(canvas() == painted) << "a row of dots leads away from there";
  while (!(canvas() == painted)) screen().undo(), wait(0.3);
  screen().undo();
  wait(1);
  touch(redo, redo, TouchKind::Pen);
  stage->pen({{redo}, {redo - QPointF(0, 80)}});
  EXPECT_FALSE(canvas() == painted) << "a stroke isn't lost";

  paint({{300, 500}, {500, 500}});
  const QImage both = canvas();
  screen().undo();
  wait(1);
  touch(redo, redo, TouchKind::Pen);
  for (int lines = 0; lines < 4; ++lines) touch(redo, redo + QPointF(5, 3), TouchKind::Pen);
  EXPECT_FALSE(canvas() == both) << "nor are short ones, when there are many";
}

TEST_F(Presets, ARightClickNeverChangesTheDrawing) {
  for (int line = 0; line < 8; ++line) paint({{300, 300.0 + 10 * line}, {600, 300.0 + 10 * line}});
  const QImage painted = canvas();
  const TouchFacts right{.kind = TouchKind::Mouse, .held = true}, later{.kind = TouchKind::Mouse};
  for (const bool picks : {true, false}) {
    QuilloraInfoSettings::shared().enableColorEyedropper = picks;
    for (const char* tool : {"tool.eraser", "tool.smudge", "tool.cutter", "tool.pencil"})
      for (const double way : {0., 1., 60.}) {
        tap(tool);
        screen().popAllBoxAndMenu(false);
        stage->window().touch(1, Phase::Began, {400, 330}, right);
        stage->window().touch(1, Phase::Moved, {400 + way / 2, 330}, later);  // before the loop turns
        stage->step(0.1);
        stage->window().touch(1, Phase::Moved, {400 + way, 330}, later);
        stage->window().touch(1, Phase::Ended, {400 + way, 330}, later);
        wait(0.5);
        EXPECT_TRUE(canvas() == painted) << tool << ", " << way << ", " << picks;
        EXPECT_FALSE(Engine_HasSticker() || screen().importer().visibleImport()) << tool;
        EXPECT_EQ(screen().quilloraView()->state(), QuilloraView::Idle);
      }
  }
}

TEST_F(Presets, ControlsStepAsideWhileDrawingIfTheUserWantsThat) {
  stage->app().defaults.set("QuilloraInfoEnableAutoHide~ipad", true);
  wait(0.1);
  stage->window().touch(1, Phase::Began, {300, 300});
  for (int x = 300; x < 500; x += 10) stage->step(1. / 60), stage->window().touch(1, Phase::Moved, {double(x), 320});
  stage->step(0.4);
  const QImage drawing = stage->photo();
  stage->window().touch(1, Phase::Ended, {500, 320});
  wait(0.6);
  EXPECT_GT(drawing.pixelColor(27, 690).lightness(), 200) << "the colour button is away";
  EXPECT_LT(stage->photo().pixelColor(27, 690).lightness(), 100);
}

TEST_F(Presets, ControlsComeBackHoweverQuicklyOneDraws) {
  const auto colorButton = [&] { return stage->photo().pixelColor(27, 690).lightness(); };
  stage->app().defaults.set("QuilloraInfoEnableAutoHide~ipad", true);
  for (const double seconds : {0.05, 0.15, 0.25, 0.4})
    for (const double pause : {0.02, 0.1, 0.2, 0.35}) {
      for (int stroke = 0; stroke < 2; ++stroke) {
        stage->drag({{300, 300}, {500, 320}}, seconds);
        stage->step(pause);
      }
      wait(1);
      ASSERT_LT(colorButton(), 100) << seconds << " and " << pause;
    }
  tap("hideAll");
  paint({{300, 300}, {500, 300}});
  EXPECT_GT(colorButton(), 200) << "what the user hid stays hidden";
}

TEST_F(Presets, BrushSettingsStayForTheLinesThatTryThem) {
  stage->app().defaults.set("QuilloraInfoEnableAutoHide~ipad", true);
  for (const char* button : {"tool.watercolor", "tool.watercolor", "brush.settings"}) tap(button);
  ASSERT_TRUE(FullScreenPastelPopupViewController::currentViewController());
  for (int line = 0; line < 2; ++line) {
    paint({{700, 300.0 + 50 * line}, {900, 300}});
    EXPECT_TRUE(Engine_CanUndo());
    EXPECT_TRUE(FullScreenPastelPopupViewController::currentViewController());
  }
}

TEST_F(Presets, ControlsThatTheUserHidStayHidden) {
  auto colorButton = [&] { return stage->photo().pixelColor(27, 690).lightness(); };
  ASSERT_LT(colorButton(), 100);
  tap("hideAll");
  ASSERT_GT(colorButton(), 200);
  stage->pinch({512, 384}, 400, 380);  // towards the gallery, but not far enough
  wait(1);
  ASSERT_FALSE(screen().isGalleryOnScreen());
  EXPECT_GT(colorButton(), 200);
  tap("hideAll");
  EXPECT_LT(colorButton(), 100);
}

TEST_F(Presets, NothingIsPaintedUnderThePapersWhileTheyCome) {
  chooseInMoreMenu("Paper", 0);
  stage->drag({{300, 100}, {500, 100}}, 0.1);
  wait(1);
  EXPECT_FALSE(QuilloraDocument::currentDocument()->hasChanges());
}

TEST_F(Presets, LayersComeBackWhileTheyFade) {
  tap("layers");
  const QImage open = stage->photo();
  tap("layers", 0.05);
  tap("layers");
  EXPECT_EQ(stage->photo(), open);
}

// Stored by a version with more tools, or damaged.
TEST_F(Presets, AnUnknownToolOfTheLastTimeIsFollowedByABrush) {
  ASSERT_TRUE(quit());
  stage->app().defaults.set("QuilloraCurrentTool", "quill");
  end();
  start();
  const QImage blank = canvas();
  paint({{300, 300}, {500, 300}});
  EXPECT_NE(canvas(), blank);
}

TEST_F(Presets, ADrawingThatCannotBeReadIsFollowedByANewOne) {
  paint({{300, 300}, {500, 300}});
  ASSERT_TRUE(quit());
  const QString package = QuilloraDocument::currentDocument()->fileURL();
  end();
  for (const QString& name : QDir(package).entryList(QDir::Files)) {
    QFile file(package + "/" + name);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("broken") == 6);
  }
  start();
  photo("a broken drawing");
  EXPECT_TRUE(question().contains("can't be read")) << question().toStdString();
  tap(512, 420);
  ASSERT_TRUE(QuilloraDocument::currentDocument());
  EXPECT_NE(QuilloraDocument::currentDocument()->fileURL(), package);
  EXPECT_TRUE(QFile::exists(package));
  const QImage blank = canvas();
  paint({{300, 300}, {500, 300}});
  EXPECT_NE(canvas(), blank);
}

TEST_F(Presets, ADrawingIsFoundAgainThatAFullDiskCouldNotTake) {
  paint({{300, 300}, {500, 300}});
  const QImage drawn = canvas();
  rlimit room;
  getrlimit(RLIMIT_FSIZE, &room);
  const auto usual = std::signal(SIGXFSZ, SIG_IGN);
  const rlimit full{2000, room.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  tap("gallery", 1.5);  // to the gallery
  const QString said = question();
  tap(512, 440);
  tap(510, 384, 1.5);
  setrlimit(RLIMIT_FSIZE, &room);
  std::signal(SIGXFSZ, usual);
  EXPECT_TRUE(said.contains("couldn't be saved")) << said.toStdString();
  EXPECT_FALSE(screen().isGalleryOnScreen());
  EXPECT_EQ(canvas(), drawn);
  restart();
  EXPECT_EQ(canvas(), drawn);
}

// Somebody who taps everywhere, also while things move.
TEST_F(Presets, WildTappingLosesNothing) {
  std::mt19937 chance(7);
  auto any = [&](int below) { return int(chance() % unsigned(below)); };
  const QList<QPointF> places{kLayout.hideAll.center(),
                              kLayout.gallery.center(),
                              kLayout.layers.center(),
                              kLayout.more.center(),
                              kLayout.undo.center(),
                              kLayout.redo.center(),
                              {27, 690},
                              {27, 732}};
  for (int i = 0; i < 400; ++i) {
    const QPointF point = any(3) ? QPointF(any(1024), any(768)) : places[any(int(places.size()))];
    if (any(6))
      stage->tap(point);
    else
      stage->drag({point, {double(any(1024)), double(any(768))}}, 0.1);
    if (any(4) == 0) wait(any(8) * 0.1);
  }
  wait(3);
  const QImage before = smallCanvasImage();
  restart();
  EXPECT_EQ(smallCanvasImage(), before);
}

}  // namespace
