// The drawing screen in windows that are wider or higher than the sheet, and while they change.

#include "services/logical_screen.h"
#include "tests/app/application_stage.h"
#include "ui/canvas/import/paste.h"

namespace {

struct WindowShape : ApplicationStage {
  void SetUp() override { start(); }
  QuilloraView& view() { return *screen().quilloraView(); }
  void resize(QSizeF window) {
    logicalScreen().takeShapeOf(window);
    wait(0.1);
  }
  QPointF onSheet(const View& place, QPointF point) { return toDocument(place, view()).map(point); }
  QPointF middleOfSheetInSight() { return onSheet(stage->root(), stage->root().bounds().center()); }
  bool isPainted(QPointF onScreen) { return stage->photo().pixelColor(onScreen.toPoint()).lightness() < 128; }
  void drawFromLeftEdge(TouchKind kind) {
    for (int x = 2; x <= 302; x += 10) {
      stage->window().touch(1, x == 2 ? Phase::Began : Phase::Moved, QPointF(x, 300), {.kind = kind});
      stage->step(1. / 60);
    }
    stage->window().touch(1, Phase::Ended, {302, 300}, {.kind = kind});
    wait(1);
  }
};

double apart(QPointF a, QPointF b) { return (a - b).manhattanLength(); }

TEST_F(WindowShape, TheSheetStandsInTheMiddleAndTheControlsAtTheEdges) {
  for (const QSizeF window : {QSizeF(1280, 800), QSizeF(3440, 1440), QSizeF(960, 1080), QSizeF(800, 1280)}) {
    resize(window);
    photo("shape");
    const QRectF screen = stage->root().bounds(), sheet(view().quilloraFrame());
    EXPECT_EQ(sheet.size(), QSizeF(1024, 768));
    EXPECT_LT(apart(sheet.center(), screen.center()), 2);
    EXPECT_LT(apart(stage->place("more"), screen.topRight()), 120);
    EXPECT_LT(apart(stage->place("undo"), screen.bottomLeft()), 200);
    const QPointF layers = stage->place("layers");
    tap("colors");
    if (screen.width() > sheet.width()) EXPECT_EQ(stage->place("layers"), layers) << "there is room for both";
    EXPECT_LT(apart(stage->place("colors.erase"), screen.bottomRight()), 60);
    tap("colors");
  }
}

TEST_F(WindowShape, AStrokeMayBeginAndEndBesideTheSheet) {
  resize({1920, 1080});
  paint({{100, 600}, {160, 700}});
  EXPECT_FALSE(Engine_CanUndo()) << "it was only on the table";
  paint({{100, 300}, {1300, 300}});
  const QRectF sheet = view().quilloraFrame();
  for (double x : {sheet.left() + 2, 700., sheet.right() - 3}) EXPECT_TRUE(isPainted({x, 300})) << x;
  EXPECT_FALSE(isPainted({sheet.left() - 3, 300}));
}

TEST_F(WindowShape, AStrokeGoesOnWhileTheWindowChanges) {
  stage->down({400, 300});
  stage->move({600, 300});
  logicalScreen().takeShapeOf({1536, 768});  // 256 points more on each side
  stage->move({856, 300}, 1. / 60);
  stage->move({1056, 300});
  stage->up();
  wait(0.5);
  for (double x : {660., 860., 1050.}) EXPECT_TRUE(isPainted({x, 300})) << x;
  EXPECT_FALSE(isPainted({640, 300}) || isPainted({1080, 300}));
}

// The sheet moves by 256 points, and takes along what has been drawn.
TEST_F(WindowShape, NoLineLeadsFromWhereTheSheetHasTakenAStrokeToTheHand) {
  struct Case {
    const char* name;
    double drawn, goesOn;  // points before and after the window changes
  };
  for (const TouchKind kind : {TouchKind::Finger, TouchKind::Mouse, TouchKind::Pen})
    for (const auto& [name, drawn, goesOn] : {Case{"on its way", 100, 100}, {"pressed", 0, 100}, {"lifted", 100, 0}}) {
      SCOPED_TRACE(testing::Message() << name << ", kind " << int(kind));
      resize({1024, 768});
      double y = 300;
      const TouchFacts facts{.kind = kind, .force = 0.5, .maximumForce = kind == TouchKind::Pen ? 1. : 0.};
      const auto tell = [&](Phase phase) {
        stage->window().touch(1, phase, {400, y}, facts);
        stage->step(1. / 60);
      };
      const auto draw = [&](double way) {
        for (const double end = y + way; y < end;) y += 10, tell(Phase::Moved);
      };
      tell(Phase::Began);
      draw(drawn);
      resize({1536, 768});
      draw(goesOn);
      tell(Phase::Ended);
      wait(0.5);
      EXPECT_EQ(isPainted({656, 350}), drawn > 0);
      EXPECT_EQ(isPainted({400, y - 50}), goesOn > 0);
      for (double x = 430; x <= 630; x += 20)
        for (double across = 290; across <= 510; across += 2)
          ASSERT_FALSE(isPainted({x, across})) << x << " " << across;
      while (Engine_CanUndo()) view().undo(), wait(0.1);
    }
}

TEST_F(WindowShape, AHandDrawsOnFromWhereItIsInALargerWindowOfTheSameShape) {
  for (const bool hasDrawn : {true, false}) {
    SCOPED_TRACE(hasDrawn);
    resize({1024, 768});
    stage->down({hasDrawn ? 400. : 600., 300});
    if (hasDrawn) stage->move({600, 300});
    resize({2048, 1536});
    stage->move({300, 150}, 1. / 60);  // the same pixel
    stage->move({500, 150});
    stage->up();
    wait(0.5);
    EXPECT_EQ(isPainted({500, 300}), hasDrawn);
    EXPECT_TRUE(isPainted({400, 150}));
    for (double x = 310; x < 600; x += 5) EXPECT_FALSE(isPainted({x, 225})) << x;
    while (Engine_CanUndo()) view().undo(), wait(0.1);
  }
}

TEST_F(WindowShape, ALineThatWasHeldStraightKeepsItsBeginning) {
  stage->down({400, 300});
  stage->move({600, 300});
  wait(0.7);
  logicalScreen().takeShapeOf({1536, 768});
  stage->move({1056, 700});
  stage->up();
  wait(0.5);
  EXPECT_TRUE(isPainted({660, 304}) && isPainted({856, 500}));
  EXPECT_FALSE(isPainted({728, 500})) << "it comes from where the sheet was";
}

TEST_F(WindowShape, APinchGoesOnFromThePaperBelowTheFingers) {
  const auto fingers = [&](Phase phase, double halfWay) {
    for (int i : {0, 1}) stage->window().touch(i, phase, {500 + (i ? halfWay : -halfWay), 300});
    stage->step(1. / 60);
  };
  fingers(Phase::Began, 50);
  for (double halfWay = 60; halfWay <= 100; halfWay += 10) fingers(Phase::Moved, halfWay);
  resize({1536, 768});
  const QRectF before = view().quilloraFrame();
  fingers(Phase::Moved, 101);
  const QRectF after = view().quilloraFrame();
  EXPECT_NEAR(after.width(), before.width() * 1.01, 2);
  EXPECT_LT(apart(after.center(), before.center()), 20);
  fingers(Phase::Ended, 101);
}

TEST_F(WindowShape, ASheetOnItsWayBackIntoTheWindowGetsThere) {
  stage->pinch({500, 300}, 200, 260);
  stage->pinch({500, 300}, 400, 200);  // smaller than it fits: it comes back
  resize({1536, 768});
  wait(1);
  EXPECT_EQ(view().quilloraFrame(), view().defaultFrame());
}

TEST_F(WindowShape, WhatIsOpenOrFloatsStaysWhereItWas) {
  const QList<QSizeF> windows{{1920, 1080}, {800, 1280}, {3440, 1440}, {1024, 768}};
  stage->pinch({600, 300}, 200, 500);
  wait(1);
  const QPointF seen = middleOfSheetInSight();
  const double zoom = view().quilloraFrame().width();
  tap("layers");
  const auto besideButton = [&] { return stage->place("layer.lock").x() - stage->place("layers").x(); };
  const double open = besideButton();
  for (const QSizeF window : windows) {
    resize(window);
    EXPECT_LT(apart(middleOfSheetInSight(), seen), 1) << "zoomed";
    EXPECT_EQ(view().quilloraFrame().width(), zoom);
    EXPECT_EQ(besideButton(), open) << "the panel went along";
  }
  tap("layers");
  view().resetFrame();

  screen().importer().openTextFieldImportWithFont("Tollenbell", 64);
  wait(0.5);
  View& text = *screen().importer().visibleImport()->textField();
  text.setCenter({300, 500});
  const auto place = [&] { return onSheet(text, text.bounds().center()); };
  const QPointF before = place();
  for (const QSizeF window : windows) {
    resize(window);
    EXPECT_LT(apart(place(), before), 2) << "a text floats";
  }
  EXPECT_EQ(text.center(), QPointF(300, 500));
}

TEST_F(WindowShape, AScrolledPanelLeavesNoGapWhenItGrows) {
  tap("more");
  tap("Preferences");
  wait(1);
  for (int i = 0; i < 3; ++i) stage->drag({{450, 700}, {450, 100}});
  wait(2);
  const QPointF last = stage->place("Classic sharing");
  resize({960, 1080});
  EXPECT_NEAR(stage->root().height() - stage->place("Classic sharing").y(), 768 - last.y(), 2);
}

TEST_F(WindowShape, AtTheLeftEdgeOnlyAFingerPullsTheToolsIn) {
  tap("hideAll");
  for (const TouchKind kind : {TouchKind::Mouse, TouchKind::Pen}) {
    drawFromLeftEdge(kind);
    EXPECT_TRUE(isPainted({10, 300}) && isPainted({200, 300}));
    EXPECT_FALSE(stage->find("tool.pencil"));
    screen().undo();
    wait(0.2);
  }
  drawFromLeftEdge(TouchKind::Finger);
  EXPECT_TRUE(stage->find("tool.pencil"));
}

}  // namespace
