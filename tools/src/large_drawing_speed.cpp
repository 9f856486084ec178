// Measures what people wait for in large drawings with many layers, against a small one or one with two layers: other
// programs on the machine disturb a ratio less.
//
//   large_drawing_speed [--canvas 4096x3072] [--layers 30]
// libraries: ui/canvas
#include <QApplication>
#include <QCommandLineParser>
#include <QTemporaryDir>
#include <algorithm>
#include <cstdio>
#include <ctime>

#include "document/store/quillora_file_manager.h"
#include "engine/engine.h"
#include "engine/gl/gl.h"
#include "services/app.h"
#include "tools/src/goals.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {

constexpr int kRounds = 5;

double milliseconds(const std::function<void()>& job) {
  const auto start = std::chrono::steady_clock::now();
  job();
  glFinish();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

double median(std::vector<double> values) {
  std::ranges::sort(values);
  return values[values.size() / 2];
}

struct Times {
  double undo, slider;
};

class Drawing {
 public:
  Drawing(QuilloraView& canvas, QSize size, int layers) : canvas_(canvas), size_(size) {
    auto& bridge = QuilloraEngineWrapper::sharedInstance();
    canvas.resetWithDocumentSize(size);
    canvas.display();
    while (bridge.numberOfLayers() < layers) bridge.addLayer();
    canvas.display();
    Engine_LoadPreset("xmls/pen.01.xml", {});
    for (int layer = 1; layer < layers; ++layer) {
      bridge.setCurrentLayerIndex(layer);
      stroke(0.1 + 0.8 * layer / layers);
    }
    bridge.setCurrentLayerIndex(layers / 2);
    rest();
  }

  double undo() {
    std::vector<double> times;
    for (int i = 0; i < kRounds; ++i) {
      stroke(0.5);
      rest();
      times.push_back(frame(Engine_Undo));
    }
    return median(times);
  }

  double slider() {
    std::vector<double> times;
    const int layer = Engine_GetCurrentLayerIndex();
    for (int i = 0; i < 3 * kRounds; ++i)
      times.push_back(frame([&] { Engine_SetLayerOpacity(layer, 0, 0.5f + 0.02f * float(i)); }));
    Engine_SetLayerOpacity(layer, 0, 1);
    canvas_.display();
    return median(times);
  }

 private:
  double frame(const std::function<void()>& change) {
    return milliseconds([&] {
      change();
      canvas_.display();
    });
  }
  // From corner to corner, where the box around it is as large as the sheet.
  void stroke(double bend) {
    const QSizeF view = canvas_.drawableSize();
    constexpr int kSamples = 60;
    for (int i = 0; i <= kSamples; ++i) {
      const double t = double(i) / kSamples, x = t + (bend - 0.5) * t * (1 - t);
      const float at[]{float(view.width() * (0.05 + 0.9 * x)), float(view.height() * (0.05 + 0.9 * t))};
      (i == 0          ? Engine_OnTouchBegan
       : i == kSamples ? Engine_OnTouchEnded
                       : Engine_OnTouchMoved)(time_ += 8, at[0], at[1]);
      if (i % 4 == 0) canvas_.display();
    }
    canvas_.display();
  }
  // Somebody looks at what they drew.
  static void rest() { app().loop.step(5); }

  QuilloraView& canvas_;
  QSize size_;
  std::int64_t time_ = 1000;
};

QSize sizeOf(const QString& text) {
  const QStringList sides = text.split('x');
  return {sides.value(0).toInt(), sides.value(1).toInt()};
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  QCommandLineParser options;
  const QCommandLineOption canvasSize("canvas", "Of the large drawing, in pixels.", "size", "4096x3072");
  const QCommandLineOption layerCount("layers", "Of the large drawing.", "count", "30");
  options.addOptions({canvasSize, layerCount});
  options.addHelpOption();
  options.process(application);
  const QSize size = sizeOf(options.value(canvasSize));
  const int layers = options.value(layerCount).toInt();
  if (size.isEmpty() || layers < 2) options.showHelp(1);

  QTemporaryDir home;
  App app({.home = home.path()});
  Scope scope(app);
  auto canvas = make<QuilloraView>(QRectF({}, app.device.screen));
  QuilloraFileManager::fileManager()->newFile();
  double undo[2], slider[2];
  for (const int many : {0, 1}) {
    Drawing drawing(*canvas, size, many ? layers : 2);
    undo[many] = drawing.undo(), slider[many] = drawing.slider();
  }
  std::printf("%d x %d: undo %.0f and %.0f ms, slider %.0f and %.0f ms\n", size.width(), size.height(), undo[0],
              undo[1], slider[0], slider[1]);
  const std::string against = std::to_string(layers) + " layers / with 2";
  goals::atMost("undo of a long stroke with " + against, undo[1] / undo[0], 1.5, "");
  goals::atMost("an opacity slider with " + against, slider[1] / slider[0], 1.5, "");
  return goals::exitCode();
}
