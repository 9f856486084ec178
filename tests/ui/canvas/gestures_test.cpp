#include "tests/ui/canvas/canvas_stage.h"

namespace {

struct GesturesTest : CanvasStage {
  QStringList heard;
  QRectF frameHeard;
  void viewQuilloraFrameDidChange(QuilloraView&, QRectF frame) override { frameHeard = frame; }
  void viewDidDisableUndoRedoGestures(QuilloraView&) override { heard << "swipes off"; }
  void viewDidEnableUndoRedoGestures(QuilloraView&) override { heard << "swipes on"; }
  void viewDidRecognizeZoomGesture(QuilloraView&) override { heard << "zoom"; }
  void viewDidRecognizeUnzoomGesture(QuilloraView&) override { heard << "held"; }
  void viewDidRecognizeFileManagerGesture(QuilloraView&) override { heard << "gallery?"; }
  void viewDidCancelFileManagerGesture(QuilloraView&) override { heard << "no"; }
  void viewDidEndFileManagerGesture(QuilloraView&) override { heard << "gallery!"; }

  void two(Phase phase, QPointF a, QPointF b) { stage.window().touch({{1, phase, a}, {2, phase, b}}); }
  void tapWith(int fingers, double seconds = 0.05) {
    QList<Window::Input> touches;
    for (int i = 0; i < fingers; ++i) touches.append({i + 1, Phase::Began, {60.0 + 30 * i, 60}});
    stage.window().touch(touches);
    stage.step(seconds);
    for (auto& touch : touches) stage.window().touch(touch.id, Phase::Ended, touch.point);
    view->display();
  }
};

}  // namespace

TEST_F(GesturesTest, TapsUndoAndRedo) {
  stage.drag({{20, 20}, {180, 20}}, 0.1);
  tapWith(2, 0.5);
  EXPECT_TRUE(isRed({100, 20})) << "held too long for a tap";
  tapWith(2);
  EXPECT_TRUE(isBlank());
  tapWith(3);
  EXPECT_TRUE(isRed({100, 20}));
}

TEST_F(GesturesTest, OneOfTwoFingersMayLiftAndTheOtherStay) {
  two(Phase::Began, {60, 60}, {100, 60});
  stage.window().touch(2, Phase::Ended, {100, 60});
  stage.step(0.5);
  stage.window().touch(1, Phase::Moved, {70, 60});
  stage.window().touch(2, Phase::Began, {110, 60});
  two(Phase::Moved, {80, 70}, {120, 70});
  EXPECT_EQ(view->quilloraFrame().topLeft(), QPointF(10, 10)) << "both together move the sheet again";
  two(Phase::Ended, {80, 70}, {120, 70});
  EXPECT_EQ(view->state(), QuilloraView::Idle);
}

TEST_F(GesturesTest, SwipesUndoOnce) {
  stage.drag({{20, 20}, {180, 20}}, 0.1);
  stage.drag({{20, 90}, {180, 90}}, 0.1);
  auto swipe = [&](double step) {
    two(Phase::Began, {90, 60}, {110, 60});
    for (int i = 1; i < 8; ++i) two(Phase::Moved, {90 + i * step, 60}, {110 + i * step, 60});
    two(Phase::Ended, {90 + 7 * step, 60}, {110 + 7 * step, 60});
    view->display();
  };
  swipe(-8);
  EXPECT_TRUE(isRed({100, 20}));
  EXPECT_FALSE(isRed({100, 90}));
  swipe(8);
  EXPECT_TRUE(isRed({100, 90}));
}

TEST_F(GesturesTest, HeldFingersUndoStepByStepAndAThirdOneLeadsBack) {
  for (int y : {20, 50, 80}) stage.drag({{20, double(y)}, {180, double(y)}}, 0.1);
  two(Phase::Began, {60, 100}, {100, 100});
  view->setupPinchingTypeContinuousUndo();
  stage.step(0.2);
  EXPECT_TRUE(isRed({100, 20}));
  EXPECT_FALSE(isRed({100, 50}));
  stage.window().touch(3, Phase::Began, {140, 100});
  stage.step(0.35);
  EXPECT_TRUE(isRed({100, 80}));
  stage.window().touch({{1, Phase::Ended, {60, 100}}, {2, Phase::Ended, {100, 100}}, {3, Phase::Ended, {140, 100}}});
  stage.step(1);
  EXPECT_TRUE(isRed({100, 80})) << "goes on after the fingers have lifted";
}

TEST_F(GesturesTest, FingersNeedNotLandAtOnce) {
  auto pinchAfter = [&](double seconds) {
    stage.window().touch(1, Phase::Began, {90, 60});
    stage.window().touch(1, Phase::Moved, {87, 60});
    stage.step(seconds);
    stage.window().touch(2, Phase::Began, {110, 60});
    for (int i = 1; i < 8; ++i) two(Phase::Moved, {87.0 - 4 * i, 60}, {110.0 + 4 * i, 60});
    two(Phase::Ended, {59, 60}, {138, 60});
    return view->quilloraFrame().width() > kWidth;
  };
  EXPECT_FALSE(pinchAfter(0.3)) << "a stroke goes on whatever else touches the sheet";
  EXPECT_TRUE(isRed({70, 60}));
  view->undo();
  EXPECT_TRUE(pinchAfter(0.03));
  EXPECT_TRUE(isBlank());
  EXPECT_FALSE(Engine_CanUndo());
}

TEST_F(GesturesTest, SwipesWaitAMomentAfterAZoomButNotForEver) {
  stage.pinch({100, 60}, 20, 40);
  EXPECT_EQ(heard, QStringList({"swipes off", "zoom"}));
  EXPECT_EQ(frameHeard, view->quilloraFrame());
  EXPECT_FALSE(view->areUndoRedoGesturesEnabled());
  tapWith(2);
  stage.step(0.6);
  EXPECT_TRUE(view->areUndoRedoGesturesEnabled());
  EXPECT_EQ(heard, QStringList({"swipes off", "zoom", "swipes on"}));
}

TEST_F(GesturesTest, ZoomKeepsWhatIsUnderTheFingers) {
  const QRectF fitted = view->defaultFrame();
  stage.pinch({50, 60}, 20, 80);
  EXPECT_EQ(view->quilloraFrame(), QRectF(-150, -180, 800, 480));
  stage.pinch({100, 60}, 10, 190);
  stage.step(1);
  EXPECT_EQ(view->quilloraFrame().width(), 6 * kWidth) << "springs back to the largest";
  view->usingColorDefinition = true;
  stage.pinch({100, 60}, 10, 190);
  stage.step(1);
  EXPECT_EQ(view->quilloraFrame().width(), 8 * kWidth) << "colours are told apart from nearer";
  stage.pinch({100, 60}, 190, 10);
  stage.step(1);
  EXPECT_EQ(view->quilloraFrame(), fitted);
}

TEST_F(GesturesTest, PinchingInLeadsToTheGalleryUnlessHeld) {
  stage.pinch({100, 60}, 100, 60, 0, 0.15);
  stage.step(1);
  EXPECT_EQ(heard, QStringList({"swipes off", "gallery?", "swipes on", "gallery!"}));
  heard.clear();
  view->resetFrame();
  stage.pinch({100, 60}, 100, 97, 0, 0.15);
  stage.step(1);
  EXPECT_EQ(heard, QStringList({"swipes off", "gallery?", "no", "swipes on"}));
  EXPECT_EQ(view->quilloraFrame(), view->defaultFrame());
  heard.clear();
  two(Phase::Began, {50, 60}, {150, 60});
  for (int i = 1; i < 5; ++i) two(Phase::Moved, {50.0 + 4 * i, 60}, {150.0 - 4 * i, 60});
  stage.step(1);
  two(Phase::Ended, {66, 60}, {134, 60});
  EXPECT_EQ(heard, QStringList({"swipes off", "gallery?", "no", "held"}));
  EXPECT_EQ(view->quilloraFrame(), QRectF(30, 18, 140, 84)) << "70 %, to draw beyond the edge";
  EXPECT_TRUE(view->isZoomLocked());
}

TEST_F(GesturesTest, LiftingOneOfThreeFingersDoesNotMakeTheCanvasJump) {
  stage.window().touch({{1, Phase::Began, {20, 60}}, {2, Phase::Began, {60, 60}}, {3, Phase::Began, {180, 60}}});
  stage.step(0.4);  // holds: moves
  const QRectF before = view->quilloraFrame();
  stage.window().touch(1, Phase::Ended, {20, 60});
  stage.window().touch(2, Phase::Moved, {61, 60});
  EXPECT_LT(std::abs(view->quilloraFrame().x() - before.x()), 3);
}

TEST_F(GesturesTest, AnotherFrameEndsItsAnimation) {
  view->setQuilloraFrame({0, 0, 400, 240}, true);
  stage.step(0.1);
  EXPECT_FALSE(view->userInteractionEnabled());
  view->setQuilloraFrame({10, 10, 200, 120});
  stage.step(1);
  EXPECT_EQ(view->quilloraFrame(), QRectF(10, 10, 200, 120));
  EXPECT_TRUE(view->userInteractionEnabled());
}
