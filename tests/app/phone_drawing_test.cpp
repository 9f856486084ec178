// The drawing screen of a phone: its dock, its tray and its panels.

#include "document/drawing/current_paper.h"
#include "kit/overlay.h"
#include "services/haptics.h"
#include "services/replaceable.h"
#include "tests/app/application_stage.h"
#include "tests/app/phone_fit.h"
#include "ui/tools/brushes/brush_settings.h"
#include "ui/tools/decals/font_selector.h"

namespace {

using Box = DrawingPimmBoxSystemViewController;

struct PhoneDrawing : ApplicationStage {
  PhoneDrawing() { idiom = Idiom::Phone; }
  void tapAll(const QStringList& names) {
    for (const QString& name : names) tap(qPrintable(name), 0.7);
  }
  bool shows(const char* name) { return stage->find(name) != nullptr; }
};

TEST_F(PhoneDrawing, EveryPanelFitsAndOneIsOpenAtATime) {
  const struct {
    QStringList way;  // from the panel before
    QStringList withinReach;
    const char* gone;
  } panels[] = {
      {{}, {"tools", "size.low", "size.high", "undo", "redo", "colors", "gallery", "layers", "more"}, "hideAll"},
      {{"tools", "tool.paint"}, {"tool.pencil", "tool.eraser", "brush.settings", "size.own"}, "Close"},
      {{"brush.settings"}, {"Close", "Opacity", "tools"}, "tool.pencil"},
      {{"layers"}, {"layers.add", "Paper"}, "Contrast"},
      {{"layer.options"}, {"Hide", "Flip", "Close"}, "layers.add"},
      {{"colors"}, {"Palettes", "more", "redo"}, "Flip"},
      {{"Palettes"}, {"Close", "New", "Save"}, "more"},
      {{"Close", "layers", "Paper"}, {"Cancel", "OK"}, "layers.add"},
      {{"Cancel", "more"}, {"Import a photo", "Preferences"}, "Cancel"},
      {{"Paper"}, {"Cancel", "Plain"}, "OK"},
      {{"Cancel", "more", "Share"}, {"Copy", "Delete"}, "more"},
      {{"Delete"}, {"This can't be undone.", "Cancel"}, "Copy"},
      {{"Cancel", "more", "Preferences"}, {"info.close", "Stylus"}, "tools"},
      {{"Preferences"}, {"info.back", "Tap to undo#2"}, "info.close"},
      {{"info.back", "Stylus"}, {"Close"}, "info.close"},
      {{"Close", "info.close", "tools", "tool.ruler"}, {"ruler.line", "ruler.grid", "tool.pen"}, "brush.settings"},
      {{"ruler.shape", "guide.shapes"}, {"guide.close", "guide.options", "shape.0", "shape.7"}, "tool.pen"},
      {{"tools", "tool.decal"}, {"pattern.0", "pattern.6", "pattern.settings"}, "guide.close"},
      {{"pattern.settings"}, {"dial.opacity", "Close"}, "pattern.0"},
      {{"tools", "tool.decal", "tab.stickers"}, {"sticker.square", "sticker.star2"}, "dial.opacity"},
      {{"sticker.star"}, {"Cancel", "OK"}, "tools"},
  };
  for (const bool isTall : {false, true}) {
    tall = isTall;
    start();
    for (const auto& panel : panels) {
      SCOPED_TRACE(qPrintable((tall ? "tall: " : "small: ") + panel.way.join(", ")));
      tapAll(panel.way);
      for (const QString& name : panel.withinReach) EXPECT_TRUE(shows(qPrintable(name))) << qPrintable(name);
      EXPECT_FALSE(shows(panel.gone)) << panel.gone;
      expectFit(stage->root());
    }
    end();
  }
}

TEST_F(PhoneDrawing, TheTrayStaysWhileSomethingIsLeftToChoose) {
  start();
  const struct {
    const char *tap, *family;
    bool tray, box;
  } steps[] = {{"tools", "pen", true, true},
               {"tool.marker", "marker", true, true},
               {"tool.marker", "marker", false, false},
               {"tools", "marker", true, true},
               {"tool.cutter", "cutter", false, false},
               {"tools", "cutter", true, true},
               {"tool.letters", "cutter", false, true},
               {"tools", "cutter", false, false},
               {"tools", "cutter", true, true},
               {"tool.decal", "fill", false, true},
               {"tools", "fill", false, false},
               {"tools", "fill", true, false},  // or there would be no way to another tool
               {"tool.pencil", "pencil", true, true},
               {"size.high", "pencil", false, false}};
  for (const auto& step : steps) {
    SCOPED_TRACE(&step - steps);
    tap(step.tap, 0.3);
    EXPECT_EQ(screen().currentPreset().family(), step.family);
    EXPECT_EQ(shows("tool.eraser"), step.tray);
    EXPECT_EQ(Box::currentBox() != nullptr, step.box);
  }
}

TEST_F(PhoneDrawing, TheTrayLeavesTheEraseColourInUse) {
  start();
  screen().eraseColor();
  tapAll({"tools", "tools"});
  EXPECT_TRUE(Engine_GetEraseMode());
}

TEST_F(PhoneDrawing, AFingerBetweenTheToolsDoesNotHideTheControls) {
  start();
  tap("tools");
  const QPointF margin = stage->place("tool.pencil") - QPointF(0, 29);
  stage->tap(margin);
  wait(1);
  EXPECT_TRUE(shows("tool.pencil"));
  paint({margin, margin - QPointF(80, 0)});
  EXPECT_TRUE(shows("tool.pencil") && shows("gallery"));
}

TEST_F(PhoneDrawing, TheBarUnderTheFontListStaysInReach) {
  start();
  screen().importer().openTextFieldImportWithFont("Tollenbell", 64);
  wait(1);
  for (const bool listed : {true, false, true}) {
    tap("text.font");
    EXPECT_EQ(viewWithKindOfClass<QuilloraFontsSelectorView>(stage->root()) != nullptr, listed);
  }
  tap("OK", 2);
  EXPECT_TRUE(shows("tools"));
  EXPECT_TRUE(Engine_CanUndo());
}

TEST_F(PhoneDrawing, TheBarAboveTheKeyboardStaysInReachWhereverTheTextLies) {
  start();
  for (const double y : {100, 300, 540}) {
    screen().importer().openTextFieldImportWithFont("Tollenbell", 64);
    wait(1);
    TextPiece& text = *screen().importer().visibleImport()->textField();
    text.setCenter({160, y});
    text.edit();
    stage->window().setKeyboardHeight(253);
    wait(0.5);
    tap("Cancel");
    EXPECT_FALSE(screen().importer().visibleImport()) << y;
    stage->window().setKeyboardHeight(0);
    wait(0.5);
  }
}

TEST_F(PhoneDrawing, NothingCoversTheFontListAndTheWheelLeavesTheTextWhereItIs) {
  start();
  screen().importer().openTextFieldImportWithFont("Tollenbell", 64);
  wait(1);
  TextPiece& text = *screen().importer().visibleImport()->textField();
  const QPointF place = text.center();
  for (const bool late : {false, true}) {
    text.edit();
    if (!late) stage->window().setKeyboardHeight(253);
    tap("text.font");
    stage->window().setKeyboardHeight(253);
    EXPECT_FALSE(text.isEditing()) << "so the keyboard leaves";
    stage->window().setKeyboardHeight(0);
    for (const QPointF point : {QPointF(160, 300), QPointF(160, 30), stage->place("OK")})
      for (int notch = 0; notch < 30; ++notch) stage->window().wheel({point, {0, -48}});
    EXPECT_EQ(text.center(), place);
    tap(late ? "text.edit" : "piece.color");
    EXPECT_FALSE(viewWithKindOfClass<QuilloraFontsSelectorView>(stage->root()));
    if (!late) tap("Cancel");
  }
}

TEST_F(PhoneDrawing, ATapOnTheDrawingClosesAPanelAndLeavesNoMark) {
  start();
  const QImage blank = canvas();
  for (const char* panel : {"tools", "colors", "layers", "more"}) {
    tap(panel);
    tap(40, 30);
    EXPECT_FALSE(Box::currentBox() || shows("tool.pen") || shows("layers.add") || shows("Share")) << panel;
    EXPECT_TRUE(canvas() == blank) << panel;
  }
  tap(40, 30);
  const QImage dotted = canvas();
  EXPECT_FALSE(dotted == blank);
  tap("tools");
  paint({{100, 100}, {250, 200}});
  EXPECT_FALSE(canvas() == dotted) << "a stroke isn't lost";
}

TEST_F(PhoneDrawing, TheThreeSizesScaleTheBrushAndLeaveItsSettingAlone) {
  start();
  const auto setting = [&] { return QuilloraSettings::sharedSettings()->record(currentPresetName().path()); };
  const float own = Engine_GetSize();
  const BrushRecord set = setting();
  for (const auto& [dot, factor] : {std::pair{"size.low", 0.6}, {"size.own", 1}, {"size.high", 2.5}}) {
    tap(dot, 0.1);
    EXPECT_NEAR(Engine_GetSize(), own * factor, 0.01) << dot;
    EXPECT_EQ(setting(), set) << dot;
  }
  tapAll({"tools", "tool.marker"});
  const float bold = Engine_GetSize();
  tap("brush.settings");
  EXPECT_LT(Engine_GetSize(), bold * 0.7) << "the size went on to the next tool, but the card shows it as it is set";
  EXPECT_TRUE(static_cast<Control*>(stage->find("size.own"))->selected());
}

TEST_F(PhoneDrawing, ATapOnAPaperLaysItUnderTheDrawing) {
  start();
  const struct {
    const char* title;
    bool plain;
    QColor color;
  } papers[] = {{"Slate", true, {133, 153, 163}}, {"Black", true, Qt::black}, {"Dots", false, Qt::white}};
  for (const auto& paper : papers) {
    SCOPED_TRACE(paper.title);
    chooseInMoreMenu("Paper", 1.2);
    // The list opens at the paper in use, so only the first has to be looked for.
    for (int swipe = 0; &paper == papers && swipe < 3; ++swipe) stage->drag({{160, 500}, {160, 80}}), wait(1);
    tap(paper.title, 1);
    EXPECT_FALSE(isScreenCovered());
    EXPECT_EQ(CurrentPaper::shared().paperName().isEmpty(), paper.plain);
    EXPECT_EQ(opaqueColor(CurrentPaper::shared().paperColor()).rgb(), paper.color.rgb());
  }
}

TEST_F(PhoneDrawing, ItKnocksWhenALineSnapsAndWhenAColourIsHeld) {
  struct Counted : Haptics {
    int impacts = 0;
    void impact() override { ++impacts; }
  };
  start();
  const Counted& motor = replaceService<Haptics, Counted>();
  paint({{60, 100}, {250, 140}});
  EXPECT_EQ(motor.impacts, 0);
  stage->down({60, 200});
  stage->move({250, 240});
  wait(1.2);
  stage->up();
  EXPECT_EQ(motor.impacts, 1);
  tap("colors");
  stage->press({295, 200}, 0.9);
  EXPECT_EQ(motor.impacts, 2);
}

}  // namespace
