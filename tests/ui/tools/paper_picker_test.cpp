#include "ui/tools/paper/paper_picker.h"

#include "document/drawing/current_paper.h"
#include "tests/ui/tools/tool_screen.h"
#include "ui/common/geometry.h"
#include "ui/tools/paper/paper_row.h"

namespace {
struct PaperScreen : ToolScreen {
  Ref<QuilloraPaperPickerViewController> picker = make<QuilloraPaperPickerViewController>();
  PaperScreen() {
    picker->setDefault();
    pass();
    Engine_ResetUndoStack();
    loadPreset("marker.02");
    QuilloraEngineWrapper::sharedInstance().setCurrentLayerIndex(0);
    Engine_SetColor(0, 0, 0);
    stage.drag({{20, 60}, {180, 60}});  // on the background
    QuilloraEngineWrapper::sharedInstance().dryIfNeeded();
  }
  void open() {
    picker->storeState(false);
    show(*picker, {0, 0});
  }
  bool hasStroke() {
    canvas->display();
    return canvas->pixels().pixelColor(100, 60).lightness() < 128;
  }
  static QString paper() { return CurrentPaper::shared().paperName(); }
};
constexpr QPointF kSecondPaper(365, 280), kThirdPaper(610, 280), kColorField(200, 530), kCancel(80, 484), kOk(940, 484);
}  // namespace

TEST(PaperPicker, TryingPapersLeavesTheDrawingAlone) {
  const struct {
    const char* name;
    std::optional<QPointF> tapped;
    bool ok, keepsStroke;
  } cases[] = {{"another paper, Cancel", kThirdPaper, false, true},
               {"nothing, OK", {}, true, true},
               {"another paper, OK", kThirdPaper, true, false},
               {"the same paper, OK", kSecondPaper, true, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PaperScreen screen;
    const QString before = screen.paper();
    ASSERT_TRUE(screen.hasStroke());
    screen.open();
    if (c.tapped) screen.stage.tap(*c.tapped);
    EXPECT_EQ(screen.paper(), before) << "a save may come at any time";
    if (c.ok)
      screen.picker->ok();
    else
      screen.picker->cancel();
    screen.pass();
    EXPECT_EQ(screen.hasStroke(), c.keepsStroke);
    EXPECT_EQ(screen.paper() != before, c.ok && c.tapped == kThirdPaper);
    if (c.keepsStroke) continue;
    const QString chosen = screen.paper();
    screen.undo();
    EXPECT_TRUE(screen.hasStroke());
    EXPECT_EQ(screen.paper(), before) << "it is saved with the drawing";
    screen.redo();
    EXPECT_EQ(screen.paper(), chosen);
  }
}

TEST(PaperPicker, AColourMixedOverTheDrawingIsOneStepOrNone) {
  for (const bool accepted : {false, true}) {
    SCOPED_TRACE(accepted ? "OK" : "Cancel");
    PaperScreen screen;
    const auto before = CurrentPaper::shared().paperColor();
    screen.picker->pickColor();
    screen.pass();
    screen.stage.drag({kColorField, kColorField + QPointF(200, 0)});
    ASSERT_FALSE(screen.hasStroke());
    screen.stage.tap(accepted ? kOk : kCancel);
    screen.pass();
    EXPECT_EQ(CurrentPaper::shared().paperColor() != before, accepted);
    EXPECT_EQ(screen.hasStroke(), !accepted);
    EXPECT_FALSE(Engine_CanRedo()) << "a colour that was cancelled doesn't come back";
    screen.undo();
    EXPECT_EQ(screen.hasStroke(), accepted);
    EXPECT_EQ(CurrentPaper::shared().paperColor(), before);
  }
}

TEST(PaperPicker, ATextureChosenBeforeAColourIsMixedGoesWithIt) {
  for (const bool accepted : {false, true}) {
    SCOPED_TRACE(accepted ? "OK" : "Cancel");
    PaperScreen screen;
    const QString before = screen.paper();
    screen.open();
    screen.stage.tap(kThirdPaper);
    screen.stage.tap({865, 520});  // "Another colour"
    screen.pass();
    ASSERT_TRUE(screen.picker->isPickingColor());
    screen.stage.tap(accepted ? kOk : kCancel);  // with the colour as it was
    screen.pass();
    EXPECT_EQ(screen.paper() != before, accepted);
    EXPECT_EQ(screen.hasStroke(), !accepted);
  }
}

TEST(PaperPicker, TheLastColourIsTheOneThatIsShown) {
  PaperScreen screen;
  const ColorComponents green{0, 0.5f, 0, 1};
  drawingOnCanvas().paper.color = green;  // a drawing with a colour of its own
  screen.open();
  screen.stage.tap({130, 520});  // white
  screen.picker->ok();
  ASSERT_NE(CurrentPaper::shared().paperColor(), green);
  screen.open();
  screen.stage.tap({620, 520});
  screen.stage.drag({{512, 40}, {512, 160}}, 0.2);  // a swipe is as good as OK
  EXPECT_EQ(CurrentPaper::shared().paperColor(), green);
}

TEST(PaperPicker, ACancelledColourLeavesWhatCanBeRedone) {
  PaperScreen screen;
  screen.open();
  screen.stage.tap(kThirdPaper);
  screen.picker->ok();
  const PaperChoice chosen = CurrentPaper::shared().choice();
  screen.undo();
  screen.picker->pickColor();
  screen.pass();
  screen.stage.tap(kColorField);
  screen.stage.tap(kCancel);
  screen.redo();
  EXPECT_EQ(CurrentPaper::shared().choice(), chosen);
}

TEST(PaperPicker, TheWheelAndTheArrowsReachBothEndsOfTheRow) {
  PaperScreen screen;
  screen.open();
  const PaperRow& row = *viewWithKindOfClass<PaperRow>(screen.picker->view());
  for (const QPointF turn : {QPointF(0, -48), QPointF(-48, 0)}) {
    for (int notch = 0; notch < 60; ++notch) screen.stage.window().wheel({kThirdPaper, turn});
    EXPECT_FALSE(row.hasMore(PaperRow::Right));
    for (int page = 0; page < 3; ++page) {
      screen.stage.tap("page.previous");
      screen.pass();
    }
    EXPECT_EQ(row.contentOffset(), QPointF());
  }
  screen.stage.tap("page.next");
  screen.pass();
  EXPECT_EQ(row.contentOffset().x(), row.width());
}
