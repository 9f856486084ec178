// Measures the memory of a long evening: 2,000 strokes with all kinds of tools, and a visit to the gallery after every
// twenty. tools/endurance 400 is a shorter one. libraries: screens
#include <QApplication>
#include <QFile>
#include <random>

#include "services/memory_pages.h"
#include "tests/support/screens/application.h"
#include "tools/src/goals.h"

namespace {

constexpr int kStrokesBetweenVisits = 20;
const QStringList kPresets{"pencil.01", "pen.03", "marker.01", "pastel.01", "paint.01", "watercolor.01", "ink.04"};

double residentMegabytes() {
  QFile status("/proc/self/status");
  if (!status.open(QIODevice::ReadOnly)) return 0;
  return QString(status.readAll()).section("VmRSS:", 1).section("kB", 0, 0).toDouble() / 1024;
}

}  // namespace

int main(int argc, char** argv) {
  arrangeMemoryPages();
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  const int visits = std::max(4, (argc > 1 ? std::atoi(argv[1]) : 2000) / kStrokesBetweenVisits);
  Stage stage({.scale = 2});
  DrawingPimmViewController& screen = startApplication(stage).viewController();
  stage.photo();
  goals::atMost("memory at the start", residentMegabytes(), 250, "MB");

  std::mt19937 chance;
  const auto anywhere = [&] { return QPointF(150 + chance() % 750, 100 + chance() % 550); };
  double afterQuarter = 0;
  for (int visit = 1; visit <= visits; ++visit) {
    screen.loadPreset(kPresets[visit % kPresets.size()], true);
    for (int stroke = 0; stroke < kStrokesBetweenVisits; ++stroke) {
      const QPointF from = anywhere();
      stage.drag({from, from + (anywhere() - from) / 4}, 0.1);
      screen.quilloraView()->display();
    }
    stage.tap("gallery");
    stage.wait(1.5);
    stage.photo();
    stage.tap(QPointF(510, 384));  // the drawing, beside the tile
    stage.wait(1.5);
    if (screen.isGalleryOnScreen()) return std::fputs("The drawing didn't open again.\n", stderr), 1;
    if (visit == visits / 4) afterQuarter = residentMegabytes();
    if (visit % (visits / 4) == 0) std::printf("%-56d %9.2f MB\n", visit * kStrokesBetweenVisits, residentMegabytes());
  }
  goals::atMost("growth after the first quarter", 100 * (residentMegabytes() / afterQuarter - 1), 5, "%");
  return goals::exitCode();
}
