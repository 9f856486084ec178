#include <gtest/gtest.h>

#include "kit/stage.h"
#include "ui/gallery/folder_stack.h"
#include "ui/gallery/grid_layout.h"
#include "ui/gallery/grid_view.h"

namespace {
const QSizeF lying(1600, 1200), upright(1200, 1600);
}

TEST(Grid, ShapesAreFourToThree) {
  const std::pair<QSizeF, double> cases[] = {
      {{3000, 1000}, 4 / 3.}, {{1000, 3000}, 3 / 4.}, {{500, 500}, 4 / 3.}, {{}, 4 / 3.}};
  for (auto [size, ratio] : cases) {
    const QSizeF shape = restrainSize(size);
    EXPECT_NEAR(shape.width() / shape.height(), ratio, 1e-9) << size.width() << " x " << size.height();
  }
}

TEST(Grid, LanesAreCentredAndFilledEvenly) {
  GridParameters parameters{.marginRight = 142, .rowHeight = 230};
  const QList<QSizeF> shapes{lying, lying, upright, lying, lying, lying};
  const GridLayout layout = layoutInLanes(shapes, parameters, {1024, 768});
  EXPECT_EQ(layout.frames, (QList<QRectF>{{22, 136, 307, 230},
                                          {22, 401, 307, 230},
                                          {357, 136, 173, 230},
                                          {357, 401, 307, 230},
                                          {558, 136, 307, 230},  // the upper lane is shorter
                                          {692, 401, 307, 230}}));
  EXPECT_EQ(layout.content, QSizeF(999 + 142, 768));

  struct Case {
    double margin, room;
    QList<double> tops;  // of three drawings
  };
  for (const Case& c : {Case{26, 768, {136, 401, 136}}, Case{269, 768, {269, 269, 269}},
                        Case{26, 1024, {132, 397, 662}}, Case{26, 100, {-65, -65, -65}}}) {
    parameters.marginTop = parameters.marginBottom = c.margin;
    const auto frames = layoutInLanes({lying, lying, lying}, parameters, {1024, c.room}).frames;
    EXPECT_EQ((QList<double>{frames[0].y(), frames[1].y(), frames[2].y()}), c.tops) << c.margin << ' ' << c.room;
  }
}

TEST(Grid, RowsFillTheWidth) {
  const GridParameters parameters{.rowHeight = 200};
  const QSizeF screen(400, 800);
  const double width = 400 - 44;
  for (const QList<QSizeF>& shapes :
       {QList<QSizeF>{lying, lying, lying, upright, upright, lying}, QList<QSizeF>{{4000, 100}, lying, upright}}) {
    const GridLayout layout = layoutInRows(shapes, parameters, screen);
    ASSERT_EQ(layout.frames.size(), shapes.size());
    for (int i = 0; i < shapes.size(); ++i) {
      const QRectF frame = layout.frames[i];
      EXPECT_NEAR(frame.width() / frame.height(), shapes[i].width() / shapes[i].height(), 1e-6);
      const bool endsRow = i + 1 == shapes.size() || layout.frames[i + 1].y() > frame.y();
      if (endsRow && i + 1 < shapes.size()) {
        EXPECT_NEAR(frame.right(), 22 + width, 5) << i;
      }
    }
    EXPECT_EQ(layout.content.height(), layout.frames.last().bottom() + 26);
  }
  EXPECT_EQ(layoutInRows({}, parameters, screen).content.height(), 0);
}

TEST(Grid, ADraggedDrawingFindsAnotherPlace) {
  struct Owner : Object, QuilloraGridViewDelegate {
    bool makesRoom = true;
    QList<std::pair<int, int>> moves;
    bool gridViewShouldHandleElementPositionChange(QuilloraGridView&, QuilloraGridImageView&, QPointF) override {
      return makesRoom;
    }
    void gridViewDidMoveElementAtIndex(QuilloraGridView&, int from, int to) override { moves << std::pair(from, to); }
  };
  Stage stage;
  auto owner = make<Owner>();
  auto grid = gridViewWithFiles<QuilloraVerticalGridView>({}, {.rowHeight = 200});
  grid->setFrame(stage.root().bounds());
  grid->gridDelegate = owner;
  const Image picture(QImage(40, 30, QImage::Format_RGB32), 1);
  grid->addMoreContent({{"a", {}, picture}, {"b", {}, picture}, {"c", {}, picture}, {"d", {}, picture}});
  stage.root().addSubview(grid);
  grid->layoutForcing();
  auto order = [&] {
    QString keys;
    for (int i = 0; i < grid->numberOfElements(); ++i) keys += grid->elementAtIndex(i)->entry.key;
    return keys;
  };
  auto drag = [&](int from, int to) {
    const QPointF start = grid->elementAtIndex(from)->center(), end = grid->elementAtIndex(to)->center();
    stage.drag({start, start, start, end, end}, 1.2);
    stage.step(0.5);
    return order().toStdString();
  };
  EXPECT_EQ(drag(0, 2), "bcad");
  owner->makesRoom = false;
  EXPECT_EQ(drag(0, 2), "bcad") << "it goes back";
  EXPECT_EQ(owner->moves, (QList<std::pair<int, int>>{{0, 2}}));
}

TEST(FolderStack, AWheelTurnsCoverByCover) {
  Stage stage;
  auto stack = make<FolderStack>(stage.root().bounds());
  stage.root().addSubview(stack);
  stack->setPlaces({{StackSlot::NewFolder}, {StackSlot::NewFolder}, {StackSlot::NewFolder}}, 0);
  auto turn = [&](double delta, double wait) {
    stage.window().wheel({{500, 300}, {0, delta}});
    stage.step(wait);
    return stack->shownSlot();
  };
  EXPECT_EQ(turn(-40, 0.1), 1);
  EXPECT_EQ(turn(-40, 0.5), 1) << "the same turn of the wheel";
  EXPECT_EQ(turn(-40, 0.5), 2);
  EXPECT_EQ(turn(-40, 0.5), 2);
  EXPECT_EQ(turn(40, 0.5), 1);
  EXPECT_EQ(stack->contentOffset().x(), FolderStack::kPitch) << "it rests on a cover";
}

TEST(FolderStack, ADragEndsAtACover) {
  struct Case {
    double target, velocity;
    int started, slot;
    const char* why;
  };
  for (const Case& c :
       {Case{1120, 0, 2, 2, "at rest"}, Case{1300, 0, 2, 2, "less than half"}, Case{1410, 0, 2, 3, "more than half"},
        Case{1200, 50, 2, 3, "a flick leaves its slot"}, Case{1100, -50, 2, 1, "also backwards"},
        Case{0, -900, 0, 0, "the first one"}, Case{1680, 900, 3, 3, "the last one"}})
    EXPECT_EQ(slotAfterDrag(c.target, c.velocity, c.started, 4), c.slot) << c.why;
}
