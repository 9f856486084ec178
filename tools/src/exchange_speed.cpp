// libraries: screens
// Measures imports and exports against ImageMagick in the same run. Ends with 1 when a goal is missed.
//
//   exchange_speed [--canvas 2048x1536]

#include <malloc.h>

#include <QApplication>
#include <QCommandLineParser>
#include <QElapsedTimer>
#include <QProcess>
#include <QTimer>

#include "document/formats/psd_writer.h"
#include "sharing/sheet/export_share.h"
#include "tests/support/sample_drawings.h"
#include "tests/support/screens/application.h"
#include "tools/src/goals.h"

namespace {

constexpr int kLayers = 10;
constexpr double kLongestStand = 100, kSeen = 4000;  // milliseconds; seen: of a sheet of up to 4096 x 3072

// Each layer is a painting that covers a quarter of the canvas.
void writeSample(const QString& path, QSize size) {
  PSDWriter writer(size);
  for (int i = 0; i < kLayers; ++i) {
    QImage layer(size, QImage::Format_ARGB32_Premultiplied);
    layer.fill(Qt::transparent);
    const QImage painting(app().bundle.path(QString("quillora.folders.drawing.%1.jpg").arg(i % 6 + 1)));
    QPainter(&layer).drawImage(QRect(QPoint(size.width(), size.height()) * i / 20, size / 2), painting);
    writer.addLayerWithImage(layer, QString("Layer %1").arg(i), {.opacity = 80});
  }
  if (writer.createPSDFile(path)) qFatal("The sample can't be written");
}

struct Timing {
  double whole = 0, longestStand = 0;  // milliseconds
};

// Turns the real loop until the work calls its argument, and notes the longest time without a turn.
Timing measure(const std::function<void(std::function<void()>)>& work) {
  Timing timing;
  QElapsedTimer clock;
  clock.start();
  const auto tick = [&] {
    const double now = double(clock.nsecsElapsed()) / 1e6;
    timing.longestStand = std::max(timing.longestStand, now - std::exchange(timing.whole, now));
  };
  QEventLoop events;
  QTimer ticks;
  QObject::connect(&ticks, &QTimer::timeout, tick);
  ticks.start(1);
  loop().post([&] { work([&] { events.quit(); }); });
  events.exec();
  tick();
  return timing;
}

double peakMegabytes(const std::function<void()>& work) {
  ::malloc_trim(0);
  if (QFile reset("/proc/self/clear_refs"); reset.open(QIODevice::WriteOnly)) reset.write("5");  // forgets the peak
  work();
  QFile status("/proc/self/status");
  status.open(QIODevice::ReadOnly);
  return QString(status.readAll()).section("VmHWM:", 1).section("kB", 0, 0).toDouble() / 1024;
}

Timing measureExport(const std::function<Share()>& share) {
  return measure([&](std::function<void()> done) {
    exportShare(share(), kPsd, [done](std::optional<Exported> exported) {
      if (!exported) qFatal("The export failed");
      done();
    });
  });
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  ::mallopt(M_MMAP_THRESHOLD, 1 << 20);  // pictures go back to the system, so that peaks tell what was needed
  QApplication application(argc, argv);
  QCommandLineParser options;
  const QCommandLineOption canvas("canvas", "Of the file with ten layers, in pixels.", "size", "2048x1536");
  options.addOption(canvas);
  options.addHelpOption();
  options.process(application);
  const QStringList sides = options.value(canvas).split('x');
  const QSize size(sides.value(0).toInt(), sides.value(1).toInt());
  if (size.isEmpty()) options.showHelp(1);
  Stage stage;
  const auto store = startApplication(stage).viewController().fileManager();
  const QString folder = app().files.scratch(), psd = folder + "/sample.psd";
  writeSample(psd, size);
  loop().drive();

  QElapsedTimer clock;
  clock.start();
  if (QProcess::execute("convert", {psd + QString("[1-%1]").arg(kLayers), folder + "/layer.png"}) != 0)
    qFatal("ImageMagick's convert is needed");
  const auto theirs = double(clock.elapsed());

  const Timing in = measure([&](std::function<void()> done) {
    store->importer().importFile(psd, [done](std::optional<Error> error) {
      if (error) qFatal("%s", error->text.c_str());
      done();
    });
  });
  const Timing opened =
      measure([&](std::function<void()> done) { store->loadAtPath({}, -1, [done](bool) { done(); }); });
  const Timing out = measureExport(Share::ofCanvas);
  goals::atMost("import of a PSD with ten layers", in.whole, theirs, "ms");
  goals::atMost("until it is seen", in.whole + opened.whole, kSeen, "ms");
  goals::atMost("its export from the canvas", out.whole, theirs, "ms");
  goals::atMost("longest stand of the main thread, import", in.longestStand, kLongestStand, "ms");
  goals::atMost("longest stand of the main thread, opening", opened.longestStand, kLongestStand, "ms");
  goals::atMost("longest stand of the main thread, export", out.longestStand, kLongestStand, "ms");

  addSampleFolder("Many", "color__1", 1, {512, 384});
  const QString package = app().files.documents + '/' + folderNameFromTitle("Many") + '/' + drawingName(1);
  const auto peakOf = [&](int count) {
    std::vector<Share::Drawing> drawings;
    for (int i = 0; i < count; ++i) drawings.push_back({QString::number(i), package});
    return peakMegabytes(
        [&] { measureExport([&] { return Share::ofSeveral(Share::Kind::Folder, "Many", drawings); }); });
  };
  constexpr double kNoise = 8;  // megabytes that threads and the allocator keep by chance
  const double few = peakOf(5);
  goals::atMost("memory for a folder of 200, against 5", peakOf(200), few + kNoise, "MB");
  return goals::exitCode();
}
