// A layer that floats over the drawing to be moved, scaled and turned, and all that may happen meanwhile.

#include <QCoreApplication>
#include <QMouseEvent>

#include "app/main_window.h"
#include "engine/engine.h"
#include "kit/overlay.h"
#include "tests/app/application_stage.h"
#include "ui/common/geometry.h"
#include "ui/tools/layers/layer_button.h"
#include "ui/tools/layers/layer_options.h"

namespace {

struct Transform : ApplicationStage {
  static constexpr QPointF kMiddle{400, 300}, kWay{150, 100}, kCancel{640, 735}, kOk{730, 735};
  QRect painted;

  void SetUp() override {
    start();
    paint({kMiddle - QPointF(40, 40), kMiddle + QPointF(40, 40)});
    painted = ink();
  }
  void lift(int rowFromTop = 0) {
    tap("layers");
    tap(991, 162 + 86 * rowFromTop);
    tap(930, 603);
    ASSERT_TRUE(Engine_HasSticker());
  }
  void liftAndMove() {
    lift();
    paint({kMiddle, kMiddle + kWay});
  }
  QRect ink() {  // around all that is dark, when nothing floats any more
    const QImage picture = canvas();
    QRect around;
    for (int y = 0; y < picture.height(); ++y)
      for (int x = 0; x < picture.width(); ++x)
        if (qGray(picture.pixel(x, y)) < 128) around |= QRect(x, y, 1, 1);
    return around;
  }
  QRect moved() const { return painted.translated(kWay.toPoint()); }
};

TEST_F(Transform, WhateverEndsItLeavesTheLayerWhereItWasSeen) {
  const std::pair<const char*, std::function<void()>> ends[] = {
      {"OK", [&] { tap(kOk.x(), kOk.y()); }},
      {"Return", [] { confirmTopOverlay(); }},
      {"a tap beside it", [&] { tap(800, 150); }},
      {"another tool", [&] { tap("tool.pencil"); }},
      {"minimising",
       [&] {
         app().setInBackground(true);
         wait(1);
         app().setInBackground(false);
       }},
  };
  for (const auto& [name, end] : ends) {
    SCOPED_TRACE(name);
    liftAndMove();
    end();
    wait(0.5);
    EXPECT_FALSE(Engine_HasSticker());
    EXPECT_EQ(ink(), moved());
    screen().undo();
    wait(0.5);
    ASSERT_EQ(ink(), painted) << "it is one step";
  }
}

TEST_F(Transform, ToolsThatStepAsideForItComeBack) {
  app().defaults.set("QuilloraInfoEnableAutoHide~ipad", true);
  const std::pair<const char*, std::function<void()>> touches[] = {
      {"a tap with two fingers, which undoes",
       [&] {
         for (const Phase phase : {Phase::Began, Phase::Ended})
           for (const int finger : {1, 2}) stage->window().touch(finger, phase, kMiddle + QPointF(20 * finger, 0));
         wait(0.05);
         EXPECT_FALSE(Engine_HasSticker());
       }},
      {"a stroke beside it",
       [&] {
         paint({{800, 150}, {900, 200}});
       }},
  };
  for (const auto& [name, touch] : touches) {
    lift();
    touch();
    wait(1);
    EXPECT_LT(stage->photo().pixelColor(27, 690).lightness(), 100) << name;
  }
}

TEST_F(Transform, TheMixingBarMakesRoomForItsBar) {
  stage->app().defaults.set("QuilloraInfoDisplayColorMix", true);
  wait(0.3);
  EXPECT_TRUE(stage->find("mix"));
  lift();
  EXPECT_FALSE(stage->find("mix"));
  tap("OK");
  EXPECT_TRUE(stage->find("mix"));
}

TEST_F(Transform, ItGoesWhereItIsDraggedWhateverStraightensALine) {
  for (const char* guide : {"grid", "line", "symmetry", "magic", "none"}) {
    if (guide != QString("none")) screen().loadRuler(guide);
    lift();
    stage->down(kMiddle);
    stage->move(kMiddle + QPointF(37, 3));
    wait(0.8);  // which makes a line straight
    stage->move(kMiddle + kWay);
    stage->up();
    wait(0.3);
    tap(kOk.x(), kOk.y());
    EXPECT_EQ(ink(), moved()) << guide;
    screen().undo();
    screen().guides().removeRuler();
  }
}

TEST_F(Transform, CancelAndUndoPutItBack) {
  for (const QPointF button : {kCancel, kLayout.undo.center()}) {
    liftAndMove();
    tap(button.x(), button.y());
    EXPECT_FALSE(Engine_HasSticker());
    EXPECT_EQ(ink(), painted);
  }
  screen().redo();
  EXPECT_EQ(ink(), moved());
  lift();
  paint({kMiddle + kWay, kMiddle});
  cancelTopOverlay();
  wait(0.5);
  EXPECT_EQ(ink(), moved()) << "Escape";
}

TEST_F(Transform, WhatChangesNothingKeepsUndoAndRedo) {
  paint({{200, 500}, {600, 500}});
  const QImage second = canvas();
  screen().undo();
  const QImage first = canvas();
  const auto cut = [&](QPointF from, QPointF to) {
    tap("tool.cutter");
    stage->drag({from, {to.x(), from.y()}, to, {from.x(), to.y()}, from + QPointF(0, 4)}, 0.6);
    wait(0.5);
  };
  const struct {
    const char* name;
    std::function<void()> begin;
    bool floats = true;
  } cases[] = {
      {"a layer that is lifted", [&] { lift(); }},
      {"a tap with the cutter", [&] { tap("tool.cutter"), tap(kMiddle.x(), kMiddle.y()), wait(0.5); }},
      {"a cut around a part", [&] { cut(kMiddle - QPointF(60, 60), kMiddle); }},
      {"a cut around nothing",
       [&] {
         cut({700, 400}, {800, 500});
       },
       false},
  };
  const struct {
    const char* name;
    bool moves;
    QPointF button;
  } ends[] = {{"OK", false, kOk}, {"Cancel", false, kCancel}, {"moved, Cancel", true, kCancel}};
  for (const auto& [name, begin, floats] : cases)
    for (const auto& [end, moves, button] : ends) {
      SCOPED_TRACE(std::string(name) + ", " + end);
      begin();
      ASSERT_EQ(Engine_HasSticker(), floats);
      if (floats && moves) {
        stage->drag({kMiddle - QPointF(20, 20), kMiddle + kWay});
        ASSERT_FALSE(Engine_HasStickerMoved()) << "which says that it has";
      }
      if (floats) tap(button.x(), button.y());
      EXPECT_FALSE(Engine_HasSticker());
      EXPECT_EQ(canvas(), first);
      screen().redo();
      EXPECT_EQ(canvas(), second);
      screen().undo();
      EXPECT_EQ(canvas(), first);
      screen().undo();
      EXPECT_TRUE(ink().isEmpty()) << "no step is left behind";
      screen().redo();
    }
}

TEST_F(Transform, ItIsSavedWhereItFloats) {
  for (const bool byGallery : {false, true}) {
    liftAndMove();
    if (byGallery) tap("gallery", 2);
    restart();
    EXPECT_EQ(ink(), moved());
    lift();
    paint({kMiddle + kWay, kMiddle});
    ASSERT_EQ(ink(), painted);
  }
}

TEST_F(Transform, ALayerThatCoversEverythingCanBeLaidDown) {
  tap("layers");
  tap(776, 248);
  tap(991, 248);
  tap(930, 603);
  EXPECT_TRUE(viewWithKindOfClass<QuilloraLayerOptionsView>(stage->root())) << "bare paper can't be lifted";
  paint({{200, 500}, {600, 500}});
  const QImage before = canvas();
  lift(1);
  photo("the paper floats");
  tap(kOk.x(), kOk.y(), 1.1);
  EXPECT_FALSE(Engine_HasSticker());
  EXPECT_EQ(canvas(), before);
  tap(kOk.x(), kOk.y());
  EXPECT_NE(canvas(), before) << "the bar has gone, and the brush paints there";
}

TEST_F(Transform, ThePanelShowsWhatIsOnTheLayer) {
  liftAndMove();
  tap("layers");
  tap(776, 248);  // another layer
  EXPECT_EQ(ink(), moved());
  for (auto* row : viewsWithKindOfClass<QuilloraLayerButton>(stage->root())) EXPECT_FALSE(row->image().isNull());
}

TEST_F(Transform, TheAutosaveWaitsForIt) {
  lift();
  for (int minute = 0; minute < 5; ++minute) stage->step(60);
  paint({kMiddle, kMiddle + kWay});
  EXPECT_TRUE(Engine_HasSticker());
  tap(kOk.x(), kOk.y());
  wait(11);
  EXPECT_FALSE(QuilloraDocument::currentDocument()->hasChanges());
}

TEST_F(Transform, TheMouseScalesWhatIsSmallerThanTheSpanOfItsFingers) {
  MainWindow window(stage->window());
  window.resize(1024, 768);
  lift();
  const auto send = [&](QEvent::Type type, QPointF at) {
    const Qt::MouseButton changed = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
    const Qt::MouseButton down = type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton;
    QMouseEvent event(type, at, at, changed, down, Qt::ControlModifier);
    event.setTimestamp(quint64(loop().now() * 1000));
    QCoreApplication::sendEvent(&window, &event);
    wait(0.02);
  };
  send(QEvent::MouseButtonPress, kMiddle);
  for (int x = 5; x <= 150; x += 5) send(QEvent::MouseMove, kMiddle + QPointF(x, 0));
  send(QEvent::MouseButtonRelease, kMiddle + QPointF(150, 0));
  wait(0.5);
  EXPECT_EQ(screen().quilloraView()->quilloraFrame(), screen().quilloraView()->defaultFrame());
  const QRect grown = ink();
  EXPECT_GT(grown.width(), 1.5 * painted.width());
  EXPECT_LT((grown.center() - painted.center()).manhattanLength(), 10);
}

TEST_F(Transform, TheWheelZoomsWhatItsPointerIsOn) {
  const auto frame = [&] { return screen().quilloraView()->quilloraFrame(); };
  lift();
  stage->window().wheel({kMiddle, {}, 1.5});
  wait(0.5);
  EXPECT_EQ(frame(), screen().quilloraView()->defaultFrame());
  const QRect grown = ink();
  EXPECT_NEAR(grown.width(), 1.5 * painted.width(), 6);
  EXPECT_LT((grown.center() - painted.center()).manhattanLength(), 10);
  screen().undo();
  lift();
  stage->window().wheel({{800, 150}, {}, 1.5});
  wait(0.5);
  EXPECT_GT(frame().width(), screen().quilloraView()->defaultFrame().width()) << "the paper, beside it";
}

}  // namespace
