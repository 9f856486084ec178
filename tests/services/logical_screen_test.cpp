#include "services/logical_screen.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "services/app.h"

namespace {

struct LogicalScreenTest : testing::Test {
  QTemporaryDir home;
  App theApp{{.home = home.path()}};
  Scope scope{theApp};
};

TEST_F(LogicalScreenTest, TakesTheWindowsShapeAndTellsOfIt) {
  const struct {
    QSizeF window, screen;
  } cases[] = {{{1024, 768}, {1024, 768}},  {{1920, 1080}, {1365, 768}}, {{2048, 1536}, {1024, 768}},
               {{3440, 1440}, {1835, 768}}, {{5120, 1440}, {1843, 768}},  // 2.4 : 1
               {{960, 1080}, {1024, 1152}}, {{800, 1280}, {1024, 1638}}, {{300, 1280}, {1024, 2458}},
               {{512, 384}, {1024, 768}}};
  int told = 0;
  const auto owner = make<Object>();
  logicalScreen().changed.connect(owner.get(), "", [&] { ++told; });
  for (const auto& [window, screen] : cases) {
    logicalScreen().takeShapeOf(window);
    EXPECT_EQ(theApp.device.screen, screen) << window.width() << " x " << window.height();
    EXPECT_EQ(sceneOf(theApp.device), QSizeF(1024, 768));
  }
  EXPECT_EQ(told, 8) << "not of a window that has the same shape";
}

TEST_F(LogicalScreenTest, OfAPhoneKeepsItsSize) {
  theApp.device.become(Idiom::Phone);
  logicalScreen().takeShapeOf({1920, 1080});
  EXPECT_EQ(theApp.device.screen, QSizeF(320, 568));
  EXPECT_EQ(sceneOf(theApp.device), QSizeF(320, 568));
}

}  // namespace
