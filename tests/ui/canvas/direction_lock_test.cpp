#include "ui/canvas/input/direction_lock.h"

#include <gtest/gtest.h>

namespace {

constexpr DirectionLock::Grid kGrid{.step = 8, .tolerance = 20};

QPointF after(std::initializer_list<QPointF> way, DirectionLock::Grid grid = kGrid) {
  DirectionLock lock;
  lock.begin({0, 0}, grid);
  QPointF at;
  for (QPointF p : way) at = lock.updateDirectionWithLocation(p, grid);
  return at;
}

}  // namespace

TEST(DirectionLock, MovesForwardInSteps) {
  EXPECT_EQ(after({{15, 3}}), QPointF(0, 0)) << "not yet decided";
  EXPECT_EQ(after({{50, 9}}), QPointF(48, 0));
  EXPECT_EQ(after({{50, 9}, {43, 9}}), QPointF(48, 0)) << "never back";
  EXPECT_EQ(after({{50, 9}, {52, 60}}), QPointF(48, 64)) << "round a corner";
  EXPECT_EQ(after({{50, 0}, {20, 0}}), QPointF(24, 0)) << "turned round";
}

TEST(DirectionLock, DiagonalsWaitForAClearDirection) {
  DirectionLock::Grid grid = kGrid;
  grid.diagonals = true;
  grid.step = 0;
  EXPECT_EQ(after({{87, 50}}, grid), QPointF(0, 0)) << "30 degrees could become either";
  const QPointF diagonal = after({{87, 50}, {100, 96}}, grid);
  EXPECT_NEAR(diagonal.x(), 98, 0.01);
  EXPECT_NEAR(diagonal.y(), 98, 0.01);
  EXPECT_EQ(after({{-100, 4}}, grid), QPointF(-100, 0));
}
