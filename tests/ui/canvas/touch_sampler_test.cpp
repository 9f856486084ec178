#include "ui/canvas/input/touch_sampler.h"

#include <gtest/gtest.h>

#include <cmath>

#include "services/app.h"
#include "services/info_settings.h"

TEST(Azimuth, FollowsByATenthAndNeverBreaks) {
  const QPointF turned = azimuthStep({1, 0}, {0, 1});
  EXPECT_NEAR(std::atan2(turned.y(), turned.x()), 9 * M_PI / 180, 1e-9);
  const QPointF old(0.6, 0.8);
  for (QPointF to : {QPointF(-0.6, -0.8), QPointF(0, 0), QPointF(NAN, 0), QPointF(3, 4)}) {
    const QPointF next = azimuthStep(old, to);
    EXPECT_NEAR(std::hypot(next.x(), next.y()), 1, 1e-6) << to.x() << " " << to.y();
  }
}

TEST(PressureCurve, StretchesTheChosenRange) {
  App theApp;
  Scope scope(theApp);
  auto& settings = QuilloraInfoSettings::shared();
  settings.minimumPressure = 15, settings.maximumPressure = 50, settings.pressureGamma = 1;
  EXPECT_EQ(QuilloraTouch::curvedPressure(0), 0);
  EXPECT_EQ(QuilloraTouch::curvedPressure(0.1), 0);
  EXPECT_NEAR(QuilloraTouch::curvedPressure(0.325), 0.5, 1e-6);
  EXPECT_EQ(QuilloraTouch::curvedPressure(0.9), 1);
  settings.pressureGamma = 2;
  EXPECT_NEAR(QuilloraTouch::curvedPressure(0.325), 0.25, 1e-6);
  settings.maximumPressure = 15;
  EXPECT_EQ(QuilloraTouch::curvedPressure(0.2), 1) << "an empty range is full pressure";
}
