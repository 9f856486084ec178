#include "ui/grid/grid_layout.h"

#include <gtest/gtest.h>

#include "tests/support/stage.h"
#include "ui/grid/grid_view.h"

namespace {
const QSizeF lying(1600, 1200), upright(1200, 1600);

QList<double> topsOf(const GridLayout& layout) {
  QList<double> tops;
  for (const QRectF& frame : layout.frames) tops << frame.y();
  return tops;
}
}  // namespace

TEST(GridLayout, ShapesAreRestrained) {
  const GridParameters tablet, phone{.minRatio = 0.75, .maxRatio = 0.75}, loose{.minRatio = 2, .maxRatio = 1.25};
  struct Case {
    const GridParameters& parameters;
    QSizeF size;
    double ratio;
  };
  for (const Case& c :
       {Case{tablet, {3000, 1000}, 4 / 3.}, Case{tablet, {1000, 3000}, 3 / 4.}, Case{tablet, {500, 500}, 4 / 3.},
        Case{tablet, {500, 0}, 4 / 3.}, Case{phone, {3000, 1000}, 4 / 3.}, Case{phone, {500, 500}, 3 / 4.},
        Case{loose, {3000, 1000}, 2}, Case{loose, {1500, 1000}, 1.5}, Case{loose, {1100, 1000}, 1.25},
        Case{loose, {100, 1000}, 0.5}, Case{loose, {600, 1000}, 0.6}, Case{loose, {900, 1000}, 0.8}}) {
    const QSizeF shape = restrainSize(c.size, c.parameters);
    EXPECT_NEAR(shape.width() / shape.height(), c.ratio, 1e-9) << c.size.width() << " x " << c.size.height();
  }
}

TEST(GridLayout, LanesAreCentredAndFilledEvenly) {
  GridParameters parameters{.marginRight = 142, .rowHeight = 230};
  const GridLayout layout = layoutInLanes({lying, lying, upright, lying, lying, lying}, parameters, {1024, 768});
  EXPECT_EQ(layout.frames, (QList<QRectF>{{22, 136, 307, 230},
                                          {22, 401, 307, 230},
                                          {357, 136, 173, 230},
                                          {357, 401, 307, 230},
                                          {558, 136, 307, 230},  // the upper lane is shorter
                                          {692, 401, 307, 230}}));
  EXPECT_EQ(layout.content, QSizeF(999 + 142, 768));

  struct Case {
    double margin, height;
    QList<double> tops;  // of three drawings
    double firstLane;
  };
  for (const Case& c :
       {Case{26, 768, {136, 401, 136}, 136}, Case{269, 768, {269, 269, 269}, 269}, Case{26, 1024, {132, 397, 662}, 132},
        Case{26, 100, {-65, -65, -65}, -65}, Case{100, 100, {100, 100, 100}, 0}}) {
    SCOPED_TRACE(testing::Message() << c.margin << ' ' << c.height);
    parameters.marginTop = parameters.marginBottom = c.margin;
    EXPECT_EQ(topsOf(layoutInLanes({lying, lying, lying}, parameters, {1024, c.height})), c.tops);
    EXPECT_EQ(firstLaneOffset(parameters, {1024, c.height}), c.firstLane);
  }
}

TEST(GridLayout, ClampedLanesAreCountedInTheWidth) {
  GridParameters parameters{.rowHeight = 178};
  const QList<QSizeF> shapes{{100, 1000}, {1000, 100}, {200, 100}};
  const GridLayout layout = layoutInClampedLanes(shapes, parameters, {500, 2000});  // 456 hold two, and 65 are left
  EXPECT_EQ(layout.frames, (QList<QRectF>{{22, 58, 100, 178}, {22, 271, 440, 178}, {150, 58, 356, 178}}));
  EXPECT_EQ(layout.clamped, (QList<int>{0, 1}));
  EXPECT_EQ(layout.content, QSizeF(506 + 22, 2000));
  EXPECT_EQ(layoutInClampedLanes(shapes, parameters, {200, 2000}).frames[2], QRectF(0, 26, 356, 178)) << "no lane";

  parameters.shouldConstraintWidth = false;
  const GridLayout free = layoutInClampedLanes(shapes, parameters, {500, 2000});
  EXPECT_EQ(free.frames[1].width(), 1780);
  EXPECT_TRUE(free.clamped.isEmpty());
}

TEST(GridLayout, RowsFillTheWidth) {
  const QSizeF square(1, 1);
  struct Case {
    const char* why;
    double width, rowHeight;  // between the margins
    QList<QSizeF> shapes;
    QList<double> heights, tops;
  };
  const Case cases[] = {
      {"the last row keeps its height", 500, 200, {square, square}, {200, 200}, {26, 26}},
      {"joining changes the height less", 600, 200, {square, square, square}, {181, 181, 181}, {26, 26, 26}},
      {"filling up changes it less", 450, 200, {square, square, square}, {211, 211, 200}, {26, 26, 272}},
      {"a row of 120 or less is closed before", 328, 150, {square, {1.5, 1}}, {328, 150}, {26, 389}},
      {"too wide for a row", 400, 200, {{4000, 100}, square}, {10, 200}, {26, 71}},
      {"a hairline still has a height", 400, 200, {{100000, 1}}, {1}, {26}}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.why);
    const GridLayout layout = layoutInRows(c.shapes, {.rowHeight = c.rowHeight}, {c.width + 44, 800});
    ASSERT_EQ(topsOf(layout), c.tops);
    for (int i = 0; i < c.shapes.size(); ++i) {
      const QRectF frame = layout.frames[i];
      const bool startsRow = i == 0 || c.tops[i - 1] != c.tops[i];
      EXPECT_EQ(frame.size(), c.shapes[i] * c.heights[i] / c.shapes[i].height());
      EXPECT_EQ(frame.x(), startsRow ? 22 : layout.frames[i - 1].right() + 28);
    }
    EXPECT_EQ(layout.content, QSizeF(c.width + 44, layout.frames.last().bottom() + 26));
  }
  EXPECT_EQ(layoutInRows({square}, {.minContentSize = 900}, {400, 800}).content.height(), 900);
  EXPECT_EQ(layoutInRows({}, {.minContentSize = 900}, {400, 800}).content, QSizeF(0, 0));
}

TEST(GridLayout, EachKindOfSheetHasItsOwn) {
  Stage stage;
  QImage red(1000, 100, QImage::Format_RGB32);
  red.fill(Qt::red);
  const QList<GridEntry> panorama{{"a", {}, red}};
  auto shown = [&](auto grid) {
    grid->setFrame(stage.root().bounds());
    stage.root().addSubview(grid);
    stage.root().layoutIfNeeded();
    return grid;
  };
  auto lanes = gridViewWithFiles<QuilloraUpdatableHorizontalGridView>(panorama, {.rowHeight = 230});
  EXPECT_EQ(lanes->getFisrtRowOffset(), 0) << "no lanes yet";
  EXPECT_EQ(shown(lanes)->getFisrtRowOffset(), 136);
  EXPECT_EQ(lanes->elementAtIndex(0)->frame(), QRectF(22, 136, 307, 230));
  EXPECT_EQ(stage.photo().pixelColor(175, 145), QColor(Qt::red)) << "it fills its cell";
  lanes->removeFromSuperview();

  auto clamped = shown(gridViewWithFiles<QuilloraNewVerticalGridView>(panorama));
  EXPECT_EQ(clamped->elementAtIndex(0)->frame(), QRectF(22, 37, 440, 296));
  const QImage photo = stage.photo();
  EXPECT_EQ(photo.pixelColor(240, 185), QColor(Qt::red));
  EXPECT_EQ(photo.pixelColor(240, 50), photo.pixelColor(900, 700)) << "all of it is shown, with nothing around it";
  EXPECT_EQ(photo.pixelColor(240, 335), photo.pixelColor(900, 700)) << "the shadow is the picture's";
}
