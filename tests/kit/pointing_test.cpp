#include <gtest/gtest.h>

#include "kit/controls/fields.h"
#include "kit/controls/scroll.h"
#include "kit/window/hover.h"
#include "kit/window/mouse_track.h"
#include "tests/support/stage.h"

namespace {

TEST(MouseTrack, ASlowShallowLineHasNoStairs) {
  for (const double slope : {0.08, 0.15, -0.3}) {
    MouseTrack track;
    double worst = 0;
    for (int x = 0; x < 200; ++x) {
      const QPointF pixel(x, std::round(x * slope)), point = track.smoothed(pixel);
      ASSERT_LE(std::max(std::abs(point.x() - pixel.x()), std::abs(point.y() - pixel.y())), 0.5);
      if (x > 56) worst = std::max(worst, std::abs(point.y() - point.x() * slope));
    }
    EXPECT_LT(worst, 0.2) << slope;
  }
}

// Rough by 0.29 as the mouse reports it.
TEST(MouseTrack, ACurveIsSmoothAndNeverCut) {
  const struct {
    double radius, step;  // pixels, and from report to report
    double roughness;
  } cases[]{{150, 1, 0.17}, {150, 2, 0.2}, {60, 1, 0.2}, {60, 2, 0.25}, {25, 1, 0.3}, {150, 8, 0.3}, {150, 16, 0.3}};
  for (const auto& [radius, step, roughness] : cases) {
    MouseTrack track;
    double squares = 0;
    int count = 0;
    for (double way = 0; way < 900; way += step) {
      const double angle = way / radius;
      const QPointF at(300 + radius * std::cos(angle), 300 + radius * std::sin(angle));
      const QPointF off = track.smoothed({std::round(at.x()), std::round(at.y())}) - QPointF(300, 300);
      if (way > 50) squares += std::pow(std::hypot(off.x(), off.y()) - radius, 2), ++count;
    }
    EXPECT_LT(std::sqrt(squares / count), roughness) << radius << ", " << step;
  }
}

TEST(Hover, NamesWhatThePointerRestsOn) {
  Stage stage;
  auto button = make<Button>(QRectF(980, 0, 44, 44));
  button->setName("gallery");
  stage.root().addSubview(button);
  stage.root().addSubview(make<TextField>(QRectF(100, 100, 200, 40)));
  stage.root().addSubview(make<View>(stage.root().bounds()));  // a clear container is seen through
  const auto tooltip = [&] { return dynamic_cast<Label*>(stage.root().subviews().last().get()); };
  const auto hover = make<Hover>(stage.window());

  EXPECT_EQ(hover->moveTo({150, 120}), Qt::IBeamCursor);
  EXPECT_EQ(hover->moveTo({1000, 20}), Qt::ArrowCursor);
  stage.step(0.3);
  EXPECT_FALSE(tooltip());
  stage.step(0.5);
  ASSERT_TRUE(tooltip());
  EXPECT_EQ(tooltip()->text().plain(), "Gallery");
  EXPECT_TRUE(stage.root().bounds().contains(tooltip()->frame()));
  EXPECT_FALSE(tooltip()->frame().intersects(button->frame()));
  stage.tap({1000, 20});
  hover->moveTo({1001, 20});
  stage.step(1);
  EXPECT_FALSE(tooltip());
}

TEST(Hover, NamesWhatReadsLikeItsKeyButNotWhatHasNoText) {
  Stage stage;
  auto close = make<Button>(QRectF(100, 100, 44, 44)), found = make<Button>(QRectF(300, 100, 44, 44));
  close->setName("Close");
  found->setName("a name to be found by");
  stage.root().addSubview(close);
  stage.root().addSubview(found);
  const auto hover = make<Hover>(stage.window());
  const auto tooltipAt = [&](QPointF point) {
    hover->moveTo(point);
    stage.step(1);
    const auto* label = dynamic_cast<Label*>(stage.root().subviews().last().get());
    return label ? label->text().plain().toStdString() : "";
  };
  EXPECT_EQ(tooltipAt({120, 120}), "Close");
  EXPECT_EQ(tooltipAt({320, 120}), "");
}

TEST(ScrollIndicator, ShowsThatAListGoesOn) {
  Stage stage;
  auto list = make<ScrollView>(QRectF(0, 0, 100, 200));
  list->setBackgroundColor(Qt::white);
  stage.root().addSubview(list);
  const auto isMarked = [&](int y) { return stage.photo().pixelColor(96, y) != Qt::white; };
  list->setContentSize({100, 200});
  EXPECT_FALSE(isMarked(30));
  list->setContentSize({100, 600});
  EXPECT_TRUE(isMarked(30) && !isMarked(170));
  list->setContentOffset({0, 400});
  EXPECT_TRUE(!isMarked(30) && isMarked(170));
}

}  // namespace
