#include <gtest/gtest.h>

#include "tests/support/stage.h"
#include "ui/common/helpers/gradient.h"
#include "ui/common/helpers/path_drawing.h"
#include "ui/common/helpers/path_elements.h"
#include "ui/common/helpers/path_measure.h"

namespace {

const Path kSquare = pathFromPoints({{10, 10}, {30, 10}, {30, 30}, {10, 30}});

QImage drawn(const std::function<void(QPainter&)>& draw) { return drawImage({40, 40}, 1, draw).pixels; }

TEST(Paths, AreWalkedAlongTheirLength) {
  Path path = kSquare;
  path.lineTo({10, 10}).lineTo({10, 30});  // after a close it goes on from the start; the first has no length
  EXPECT_EQ(pathLength(path), 100);
  const struct {
    double percent;
    QPointF point, slope;
  } cases[] = {{0.1, {20, 10}, {20, 0}}, {0.7, {10, 20}, {0, -20}}, {0.9, {10, 20}, {0, 20}}, {1, {10, 30}, {0, 20}}};
  for (const auto& c : cases) {
    QPointF slope;
    EXPECT_EQ(pointAtPercent(path, c.percent, &slope), c.point) << c.percent;
    EXPECT_EQ(slope, c.slope) << c.percent;
  }
  EXPECT_TRUE(isNullPoint(pointAtPercent(path, 1.5)));
  EXPECT_EQ(interpolatedPathPoints(Path().moveTo({}).cubicTo({1, 1}, {2, 1}, {3, 0})).size(), 61);
}

TEST(Paths, AreReversedSubpathBySubpath) {
  Path path = pathFromPoints({{0, 0}, {1, 0}, {1, 1}});
  path.moveTo({5, 5}).cubicTo({6, 5}, {7, 6}, {8, 8});
  EXPECT_EQ(stringValue(reversed(path)).toStdString(),
            "\nMove to point {8, 8}\nAdd curve to point {5, 5} with control points {7, 6} and {6, 5}\n"
            "Move to point {0, 0}\nAdd line to point {1, 1}\nAdd line to point {1, 0}\nAdd line to point {0, 0}\n"
            "Close Path\n");
  EXPECT_EQ(pathApplyTransform(kSquare, QTransform::fromScale(2, 2)).bounds(), QRectF(0, 0, 40, 40));
}

TEST(Paths, PaintWhereTheySay) {
  Stage stage;
  Path dashed = kSquare;
  addDashes(dashed);
  Path solid;
  copyPathProperties(kSquare, solid);
  solid.style.lineWidth = 4;
  copyPathDash(dashed, solid);
  const struct {
    const char* name;
    std::function<void(QPainter&)> draw;
    QPoint painted, clear;
  } cases[] = {{"inside", [](QPainter& p) { strokeInside(p, kSquare, 3, Qt::red); }, {12, 20}, {9, 20}},
               {"no wider than asked", [](QPainter& p) { strokeInside(p, kSquare, 3, Qt::red); }, {10, 20}, {13, 20}},
               {"dashes are in points", [&](QPainter& p) { stroke(p, dashed, 4, Qt::red); }, {19, 10}, {17, 10}},
               {"a pen in the path's style",
                [&](QPainter& p) {
                  p.setPen(Qt::red);
                  applyPathPropertiesToContext(p, solid);
                  p.drawLine(10, 10, 30, 10);
                },
                {19, 10},
                {17, 10}},
               {"inverse", [](QPainter& p) { fill(p, inverse(kSquare), Qt::red); }, {2, 2}, {20, 20}},
               {"inverse within its bounds",
                [](QPainter& p) {
                  fill(p, boundedInverse(Path::circle({20, 20}, 15)), Qt::red);
                },
                {6, 6},
                {2, 2}},
               {"noise", [](QPainter& p) { fillWithNoise(p, kSquare, Qt::red); }, {20, 20}, {2, 2}},
               {"clip to the stroke",
                [](QPainter& p) {
                  clipToStroke(p, kSquare, 4);
                  Gradient::rainbow().drawLeftToRight(p, {0, 0, 40, 40});
                },
                {9, 20},
                {20, 20}},
               {"a gradient that isn't extended",
                [](QPainter& p) {
                  Gradient::gradientFrom(Qt::red, Qt::blue).drawFrom(p, {10, 0}, {30, 0}, 2);
                },
                {35, 5},
                {5, 5}},
               {"a gradient that is a disc",
                [](QPainter& p) {
                  Gradient::gradientFrom(Qt::red, QColor(0, 0, 0, 0)).drawBasicRadial(p, {10, 10, 20, 20});
                },
                {20, 20},
                {32, 20}},
               {"text ends with its path",
                [](QPainter& p) {
                  drawAttributedString(p, Path().moveTo({0, 20}).lineTo({20, 20}), "██████████");
                },
                {5, 20},
                {36, 20}}};
  for (const auto& c : cases) {
    const QImage picture = drawn(c.draw);
    EXPECT_GT(qAlpha(picture.pixel(c.painted)), 200) << c.name;
    EXPECT_EQ(qAlpha(picture.pixel(c.clear)), 0) << c.name;
  }
}

TEST(Paths, CanBePrintedAsCode) {
  testing::internal::CaptureStdout();
  showTheCode(Path().moveTo({1, 2}).cubicTo({3, 4}, {5, 6}, {7, 8}).close());
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "Path buildPath() {\n  Path path;\n  path.moveTo({1.000000, 2.000000});\n"
            "  path.cubicTo({3.000000, 4.000000}, {5.000000, 6.000000}, {7.000000, 8.000000});\n  path.close();\n"
            "  return path;\n}\n");
}

TEST(Paths, AreTakenApartAndClosed) {
  Path path = kSquare;
  path.moveTo({50, 50}).lineTo({60, 50}).lineTo({60, 60});
  const QList<Path> parts = subpaths(path);
  ASSERT_EQ(parts.size(), 2);
  EXPECT_TRUE(subpathIsClosed(parts[0]));
  EXPECT_FALSE(subpathIsClosed(parts[1]));
  EXPECT_EQ(destinationPoints(parts[1]).last(), QPointF(60, 60));
  EXPECT_TRUE(closeSafely(path));
  EXPECT_FALSE(closeSafely(path));
  const Path moved = adjustPathElementsWithBlock(kSquare, [](QPointF p, const BezierElement&) { return p / 10; });
  EXPECT_EQ(moved.bounds(), QRectF(1, 1, 2, 2));
}

TEST(Gradients, EaseInTheirOwnWay) {
  const struct {
    Gradient gradient;
    double below, middle;  // how light
  } cases[] = {{Gradient::easeInGradientBetween(Qt::black, Qt::white), 0.02, 0.125},
               {Gradient::easeInOutGradientBetween(Qt::black, Qt::white), 0.07, 0.5},
               {Gradient::easeOutGradientBetween(Qt::black, Qt::white), 0.59, 0.875}};
  for (const auto& c : cases) {
    const QImage picture = drawn([&](QPainter& p) { c.gradient.drawBottomToTop(p, {0, 0, 40, 40}); });
    EXPECT_NEAR(qRed(picture.pixel(20, 29)) / 255.0, c.below, 0.04);
    EXPECT_NEAR(qRed(picture.pixel(20, 20)) / 255.0, c.middle, 0.06);
  }
}

TEST(Gradients, RunTheWayTheyAreAsked) {
  const QImage eased = drawn([](QPainter& p) {
    p.scale(0.5, 0.5);
    Gradient::easeInGradientBetween(Qt::black, Qt::white).drawAlongAngle(p, 0, {0, 0, 80, 80});
  });
  EXPECT_NEAR(qRed(eased.pixel(39, 20)), 255 * 0.125, 6);
  EXPECT_GT(qRed(eased.pixel(39, 0)), qRed(eased.pixel(39, 39))) << "from below";
  const QImage gloss = drawn([](QPainter& p) { Gradient::linearGloss(Qt::blue).drawTopToBottom(p, {0, 0, 40, 40}); });
  EXPECT_FALSE(Gradient::gradientWithColors({Qt::red}, {}));
  EXPECT_FALSE(Gradient::gradientUsingInterpolationBlock({}, Qt::red, Qt::blue));
  EXPECT_GT(qAlpha(gloss.pixel(5, 19)) - qAlpha(gloss.pixel(5, 20)), 40) << "a hard edge in the middle";
}

}  // namespace
