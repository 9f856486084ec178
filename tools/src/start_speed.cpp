// Measures how long the built program takes from its start to its first frame: the median of nine starts. With another
// build's program as its argument the two take turns, and ours may need a fifth more.
// Under Xvfb: xvfb-run -a -s "-screen 0 1600x1200x24" tools/start_speed [PROGRAM]
// libraries: app
#include <QApplication>
#include <QElapsedTimer>
#include <QProcess>
#include <QScreen>
#include <QTemporaryDir>
#include <algorithm>
#include <vector>

#include "tools/src/goals.h"

namespace {

constexpr int kStarts = 9, kLongest = 20000;  // milliseconds

// The screen without a window is black.
bool isSomethingShown() {
  const QImage screen = QGuiApplication::primaryScreen()->grabWindow(0, 300, 300, 1, 1).toImage();
  return screen.pixelColor(0, 0).lightness() > 100;
}

double waitUntilShown(bool shown) {
  QElapsedTimer clock;
  clock.start();
  while (isSomethingShown() != shown)
    if (clock.elapsed() > kLongest) qFatal("The screen stays %s.", shown ? "empty" : "as it is");
  return double(clock.nsecsElapsed()) / 1e6;
}

double start(const QString& path, const QString& home) {
  QProcess program;
  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  for (const char* place : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME"})
    environment.insert(place, home);
  program.setProcessEnvironment(environment);
  program.setStandardErrorFile(QProcess::nullDevice());
  program.start(path, QStringList());
  const double time = waitUntilShown(true);
  program.terminate();
  program.waitForFinished(kLongest);
  waitUntilShown(false);
  return time;
}

double median(std::vector<double> times) {
  std::ranges::sort(times);
  return times[times.size() / 2];
}

}  // namespace

int main(int argc, char** argv) {
  QApplication application(argc, argv);
  QStringList programs{QApplication::applicationDirPath() + "/../quillora"};
  if (argc > 1) programs << argv[1];
  QTemporaryDir homes[2];
  std::vector<double> times[2];
  for (int turn = 0; turn <= kStarts; ++turn) {
    for (int i = 0; i < programs.size(); ++i) {
      const double time = start(programs[i], homes[i].path());
      if (turn > 0) times[i].push_back(time);  // the first start makes the folders
    }
  }
  if (programs.size() > 1)
    goals::atMost("the first frame, against the other program's", median(times[0]) / median(times[1]), 1.2, "times");
  else
    goals::atMost("the first frame", median(times[0]), 1000);
  return goals::exitCode();
}
