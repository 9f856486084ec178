#include "ui/common/sliders.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "tests/support/stage.h"

// The track is 200 points long and its handle stands in the middle, at 211.
TEST(Sliders, AFarTouchMovesTheHandleOnlyWhereItMay) {
  const struct {
    double from, to, jumping, grabbed;  // the values afterwards
  } cases[] = {{221, 261, 0.7, 0.7}, {221, 900, 1, 1}, {221, -300, 0, 0}, {251, 271, 0.8, 0.5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.from << " -> " << c.to);
    Stage stage;
    auto jumping = make<HorizontalLinearSlider>(QRectF(100, 100, 222, 40), 0, 1);
    auto grabbed = make<LinearSlider>(QRectF(100, 200, 222, 40));
    jumping->setValue(0.5);
    grabbed->setMin(100);  // the other way round
    grabbed->setMax(0);
    grabbed->setSize(50);
    for (const Ref<View>& slider : QList<Ref<View>>{jumping, grabbed}) {
      stage.root().addSubview(slider);
      const double y = slider->center().y();
      stage.drag({{c.from, y}, {c.to, y}});
    }
    EXPECT_NEAR(jumping->value(), c.jumping, 1e-6);
    EXPECT_NEAR(grabbed->size(), 100 - 100 * c.grabbed, 1e-6);
  }
}

TEST(Sliders, ADragBelongsToOneFingerAndAlwaysEnds) {
  struct Listener : Object, HorizontalLinearSliderDelegate {
    QString heard;
    void horizontalLinearSliderDidStartUpdating(HorizontalLinearSlider&) override { heard += "("; }
    void horizontalLinearSliderDidUpdateValue(HorizontalLinearSlider&) override { heard += "-"; }
    void horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) override { heard += ")"; }
  };
  for (Phase end : {Phase::Ended, Phase::Cancelled}) {
    Stage stage;
    auto listener = make<Listener>();
    auto slider = make<HorizontalLinearSlider>(QRectF(100, 100, 222, 40), 0, 1);
    slider->delegate = listener.get();
    stage.root().addSubview(slider);
    stage.window().touch(1, Phase::Began, {211, 120});
    for (Phase phase : {Phase::Began, Phase::Moved, Phase::Ended}) stage.window().touch(2, phase, {300, 120});
    EXPECT_EQ(slider->value(), 0.5);
    stage.window().touch(1, Phase::Moved, {161, 120});
    stage.window().touch(1, end, {161, 120});
    EXPECT_EQ(slider->value(), 0.25);
    EXPECT_EQ(listener->heard, "(-)");
  }
}

TEST(Sliders, TheDialTurnsWithTheFingerAndCatchesAtTheAxes) {
  constexpr double degree = std::numbers::pi / 180;
  const struct {
    double start, from, to, angle;  // degrees, clockwise from straight up
  } cases[] = {{0, 0, 30, 30},   {20, 100, 140, 60}, {0, 10, 97, 90},
               {0, 0, -87, -90}, {30, 0, -33, 0},    {0, 0, 177, 180}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.from << " -> " << c.to);
    Stage stage;
    auto dial = make<CircularSlider>(QRectF(200, 200, 120, 120));
    dial->setAngle(c.start * degree);
    int changes = 0;
    dial->on(Control::ValueChanged, dial.get(), "count", [&] { ++changes; });
    stage.root().addSubview(dial);
    auto at = [&](double angle) {
      return dial->center() + 45 * QPointF(std::sin(angle * degree), -std::cos(angle * degree));
    };
    stage.down(at(c.from));
    EXPECT_EQ(changes, 0);
    stage.move(at(c.to));
    stage.up();
    EXPECT_NEAR(dial->angle(), c.angle * degree, 1e-6);
    EXPECT_GT(changes, 0);
  }
}
