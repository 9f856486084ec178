#include "ui/common/touch_gesture.h"

#include <gtest/gtest.h>

#include "tests/support/stage.h"

TEST(TouchGesture, TellsAtOnceAndLeavesThePanAlone) {
  Stage stage;
  auto field = make<View>(QRectF(0, 0, 200, 200));
  stage.root().addSubview(field);
  int landed = 0, pans = 0;
  auto touch = make<UITouchGestureRecognizer>();
  auto pan = make<Pan>();
  touch->on(field.get(), "landed", [&](Gesture&) { ++landed; });
  pan->on(field.get(), "pan", [&](Gesture& gesture) { pans += gesture.state() == Gesture::Began; });
  field->addGestureRecognizer(touch);
  field->addGestureRecognizer(pan);

  stage.down({50, 50});
  EXPECT_EQ(landed, 1);
  EXPECT_EQ(pans, 0);
  stage.move({100, 50});
  stage.up();
  EXPECT_EQ(landed, 1);
  EXPECT_EQ(pans, 1);
}
