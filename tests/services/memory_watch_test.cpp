#include "services/memory_watch.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "services/app.h"

namespace {

struct MemoryWatchTest : testing::Test {
  QTemporaryDir home;
  App theApp{{home.path(), {}}};
  Scope scope{theApp};
  const QString report = home.filePath("meminfo");
  Ref<MemoryWatch> watch = make<MemoryWatch>(report);
  int warnings = 0;

  MemoryWatchTest() {
    theApp.memoryLow.connect(watch.get(), "count", [this] { ++warnings; });
  }
  void have(int totalMB, int availableMB) {
    const QString text = "MemTotal:  %1 kB\nMemFree:  12 kB\nMemAvailable:   %2 kB\n";
    ASSERT_TRUE(theApp.files.write(report, text.arg(totalMB << 10).arg(availableMB << 10).toLatin1()));
  }
  int warningsIn(double seconds) {
    warnings = 0;
    theApp.loop.step(seconds);
    return warnings;
  }
};

TEST_F(MemoryWatchTest, WarnsSoonButNotAllTheTime) {
  EXPECT_EQ(warningsIn(100), 0) << "a system that doesn't tell";
  have(4000, 500);
  EXPECT_EQ(warningsIn(100), 0);
  have(64000, 3000);
  EXPECT_EQ(warningsIn(100), 0) << "a small share of very much";
  have(4000, 300);
  EXPECT_EQ(warningsIn(6), 1);
  EXPECT_EQ(warningsIn(30), 0);
  EXPECT_EQ(warningsIn(40), 1) << "still low";
}

TEST_F(MemoryWatchTest, WarnsWhenNobodyLooks) {
  theApp.setInBackground(true);
  EXPECT_EQ(warnings, 1);
}

}  // namespace
