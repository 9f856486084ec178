// Closed paths from strokes, and cutting with a mask.
#include "ui/canvas/fill/path_tools.h"
#include "tests/ui/canvas/canvas_stage.h"
#include "ui/canvas/fill/mask_cutter.h"
#include "ui/canvas/input/direction_lock.h"

namespace {

struct PathToolsTest : CanvasStage {
  QImage cut;
  bool keepsGroup = false;
  bool viewDidCutImage(QuilloraView&, const QImage& image, const QPainterPath&) override {
    cut = image;
    return keepsGroup;
  }
  static QPolygonF arc(double degrees, double radius = 40) {
    QPolygonF points;
    for (double a = 0; a <= degrees; a += 10)
      points << QPointF(100 + radius * std::cos(a * M_PI / 180), 60 + radius * std::sin(a * M_PI / 180));
    return points;
  }
};

}  // namespace

TEST_F(PathToolsTest, FilteringCutsCorners) {
  const QPolygonF corner{{0, 0}, {16, 0}, {16, 16}};
  Engine_SetFilteringEnabled(0);
  EXPECT_EQ(filterPoints(corner), corner);
  Engine_SetFilteringEnabled(1);
  EXPECT_EQ(filterPoints(corner), (QPolygonF{{6, 0}, {10, 0}, {13, 1}, {15, 3}, {16, 6}, {16, 10}}));
  EXPECT_TRUE(filterPoints({{1, 1}}).isEmpty());
}

TEST_F(PathToolsTest, ClosesAsTheHandWouldHaveGoneOn) {
  QPolygonF open = arc(300);
  const int count = int(open.size());
  const QPainterPath round = pathWithPoints(*view, open);
  EXPECT_LT(open.size(), count);
  EXPECT_TRUE(round.contains(QPointF(100 + 37 * std::cos(-M_PI / 6), 60 + 37 * std::sin(-M_PI / 6)))) << "bulges";
  EXPECT_FALSE(round.contains(QPointF(145, 60)));

  QPolygonF few = arc(60), none, wave;
  for (int i = 0; i < 20; ++i) wave << QPointF(5 * i, 20 * std::sin(i * 2 * M_PI / 19));
  EXPECT_TRUE(pathWithPoints(*view, few).isEmpty());
  EXPECT_TRUE(pathWithPoints(*view, none).isEmpty());
  EXPECT_TRUE(pathWithPoints(*view, wave).isEmpty()) << "its ends lead to different sides";
}

TEST(DirectionLock, ClosesOverARightAngle) {
  struct Case {
    QPointF finger, end, start, corner;
  };
  for (const Case& c : {Case{{20, 0}, {30, 30}, {10, 10}, {30, 10}}, Case{{20, 0}, {5, 30}, {10, 10}, {10, 30}},
                        Case{{0, -20}, {30, 30}, {10, 10}, {30, 10}}, Case{{0, 20}, {30, 30}, {10, 10}, {10, 30}},
                        Case{{20, 20}, {20, 20}, {20, 0}, {30, 10}}}) {
    DirectionLock lock;
    lock.begin({0, 0}, {.diagonals = true});
    lock.updateDirectionWithLocation(c.finger, {.diagonals = true});
    const QPointF away = lock.corner(c.end, c.start) - c.corner;
    EXPECT_LT(std::hypot(away.x(), away.y()), 1e-9) << c.finger.x() << ',' << c.finger.y();
  }
}

TEST(Autocrop, KeepsWhatIsOpaque) {
  QImage image(20, 10, QImage::Format_RGBA8888_Premultiplied);
  image.fill(Qt::transparent);
  EXPECT_TRUE(autocroppedImage(image).box.isEmpty());
  image.setPixelColor(3, 8, Qt::red);
  image.setPixelColor(12, 2, QColor(0, 0, 0, 1));
  const auto [cropped, box] = autocroppedImage(image);
  EXPECT_EQ(box, QRect(3, 2, 10, 7));
  EXPECT_EQ(cropped.pixelColor(0, 6), QColor(Qt::red));
}

TEST_F(PathToolsTest, MasksCutWhatTheySurround) {
  choose("fill");
  stage.drag({{5, 5}, {195, 5}, {195, 115}, {5, 115}, {5, 7}}, 0.5);
  const QImage whole = shown();
  ASSERT_TRUE(isRed({20, 20}) && isRed({100, 60}));
  auto settle = [&] {
    for (int i = 0; i < 3; ++i) view->display();
  };

  answerFilling(*view, arc(330));
  settle();
  EXPECT_TRUE(cut.isNull()) << "only the cutter cuts";

  choose("cutter");
  QPainterPath area;
  area.addRect(10, 10, 30, 20);
  for (const auto& [cutIt, inside, outside] :
       {std::tuple{std::function([&] { legacyMaskCutterWithPath(*view, area); }), QPoint(20, 20), QPoint(20, 95)},
        std::tuple{std::function([&] { answerFilling(*view, arc(330)); }), QPoint(100, 60), QPoint(100, 8)}}) {
    cutIt();
    settle();
    ASSERT_FALSE(cut.isNull());
    EXPECT_TRUE(isRed(cut.pixelColor(inside)));
    EXPECT_EQ(cut.pixelColor(outside).alpha(), 0);
    EXPECT_FALSE(isRed(inside));
    EXPECT_TRUE(isRed(outside));
    view->undo();
    EXPECT_LE(largestDifference(shown(), whole), 1) << "one step";
    cut = {};
  }

  keepsGroup = true;
  answerFilling(*view, {});
  settle();
  EXPECT_TRUE(isBlank()) << "without points everything is cut";
  EXPECT_TRUE(view->isGroupOpen()) << "until the delegate has laid it down";
}

TEST_F(PathToolsTest, ACutAroundNothingLeavesNoStep) {
  QuilloraEngineWrapper::sharedInstance().addLayerAt(1);
  QuilloraEngineWrapper::sharedInstance().setCurrentLayerIndex(1);
  choose("fill");
  stage.drag({{5, 5}, {195, 5}, {195, 115}, {5, 115}, {5, 7}}, 0.5);
  const QImage whole = shown();
  choose("cutter");
  for (const QRectF around : {QRectF(10, 10, 30, 20), QRectF(15, 15, 15, 10)}) {
    QPainterPath path;
    path.addRect(around);
    cut = {};
    legacyMaskCutterWithPath(*view, path);
    for (int i = 0; i < 3; ++i) view->display();
  }
  EXPECT_TRUE(cut.isNull()) << "the first one has left nothing there";
  view->undo();
  EXPECT_LE(largestDifference(shown(), whole), 1);
}
