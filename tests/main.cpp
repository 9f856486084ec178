#include <gtest/gtest.h>
#include <QApplication>

// For the address sanitizer: Qt's media player forgets the options of each movie that it opens.
extern "C" const char* __lsan_default_suppressions() { return "leak:libavutil"; }

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);  // fonts and text need one; no test turns its loop
  return RUN_ALL_TESTS();
}
