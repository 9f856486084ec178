#include "kit/controls/table.h"

#include <gtest/gtest.h>

#include "kit/paint/path.h"
#include "tests/support/stage.h"

namespace {

struct Names : Object, TableSource {
  QStringList names;
  QStringList chosen;
  int made = 0;
  int tableViewNumberOfRowsInSection(TableView&, int) override { return int(names.size()); }
  Ref<TableCell> tableViewCellForRow(TableView&, TableRow row) override {
    ++made;
    auto cell = make<TableCell>();
    cell->setTag(names[row.row].toInt());
    return cell;
  }
  void tableViewDidSelectRow(TableView&, TableRow row) override { chosen += names[row.row]; }
};

class TableTest : public testing::Test {
 protected:
  Stage stage;
  Ref<Names> names = make<Names>();
  Ref<TableView> table = make<TableView>(QRectF(100, 100, 300, 220));  // five rows
  TableTest() {
    for (int i = 0; i < 1000; ++i) names->names += QString::number(i);
    table->source = names.get();
    stage.root().addSubview(table);
    stage.step(0.1);
    stage.photo();
  }
};

}  // namespace

TEST_F(TableTest, MakesOnlyTheCellsThatAreSeen) {
  EXPECT_LT(names->made, 8);
  EXPECT_EQ(table->contentSize().height(), 44000);
  table->scrollRowToMiddle({0, 500}, false);
  table->layoutIfNeeded();
  ASSERT_TRUE(table->cellForRow({0, 500}));
  EXPECT_EQ(table->cellForRow({0, 500})->frame().center().y(), table->bounds().center().y());
  EXPECT_LT(names->made, 16);
}

TEST_F(TableTest, ATapSelectsAndADragScrolls) {
  stage.tap({200, 100 + 44 * 2.5});
  EXPECT_EQ(names->chosen, QStringList("2"));
  EXPECT_TRUE(table->cellForRow({0, 2})->selected());
  stage.drag({{200, 300}, {200, 200}});
  EXPECT_EQ(names->chosen.size(), 1);
  EXPECT_GT(table->contentOffset().y(), 50);
}

TEST_F(TableTest, TheSelectionStaysWithItsRow) {
  table->selectRow(TableRow{0, 2});
  names->names.insert(1, "77");
  table->insertRow({0, 1});
  EXPECT_EQ(table->selectedRow(), (TableRow{0, 3}));
  EXPECT_EQ(table->cellForRow({0, 1})->tag(), 77);
  EXPECT_EQ(table->cellForRow({0, 3})->frame().top(), 132);
  names->names.removeAt(0);
  table->deleteRow({0, 0});
  names->names.removeAt(2);
  table->deleteRow({0, 2});
  EXPECT_EQ(table->selectedRow(), std::nullopt);
  stage.step(1);
  table->layoutIfNeeded();
  EXPECT_EQ(table->cellForRow({0, 0})->tag(), 77);
  EXPECT_EQ(table->cellForRow({0, 0})->frame().top(), 0);
}

TEST(PathTest, KeepsItsElementsAndFindsTheNearestPoint) {
  const Path wave = Path().moveTo({0, 0}).quadTo({50, 100}, {100, 0}).lineTo({200, 0}).close();
  EXPECT_EQ(wave.elements().size(), 4);
  EXPECT_EQ(wave.elements()[1].elementType, Path::Quadratic);
  EXPECT_EQ(wave.nearestPoint({150, -20}), QPointF(150, 0));
  const QPointF top = wave.nearestPoint({50, 80});
  EXPECT_NEAR(top.x(), 50, 0.5);
  EXPECT_NEAR(top.y(), 50, 0.05);
  const Path circle = Path::circle({10, 10}, 200);
  for (QPointF point : {QPointF(10, 900), {300, -50}, {11, 12}}) {
    const QPointF way = circle.nearestPoint(point) - QPointF(10, 10);
    EXPECT_NEAR(std::hypot(way.x(), way.y()), 200, 0.12);
  }
  EXPECT_NEAR(circle.length(), 2 * M_PI * 200, 0.5);
  EXPECT_EQ(Path().nearestPoint({3, 4}), QPointF(3, 4));
}
