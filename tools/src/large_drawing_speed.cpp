// Measures what people wait for in large drawings with many layers, against one with two layers and against a sheet of
// a quarter of the size: other programs on the machine disturb a ratio less.
//
//   large_drawing_speed [--canvas 4096x3072] [--layers 30]
// libraries: ui/canvas
#include <QApplication>
#include <QCommandLineParser>
#include <QTemporaryDir>
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <thread>

#include "document/drawing/current_paper.h"
#include "document/drawing/quillora_document.h"
#include "document/store/quillora_file_manager.h"
#include "engine/engine.h"
#include "engine/gl/gl.h"
#include "services/app.h"
#include "services/memory_pages.h"
#include "tools/src/goals.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {

constexpr int kRounds = 5;

double milliseconds(const std::function<void()>& job) {
  const auto start = std::chrono::steady_clock::now();
  job();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

double median(std::vector<double> values) {
  std::ranges::sort(values);
  return values[values.size() / 2];
}

// Knows the longest turn of the main thread, in which no finger is answered.
class Application : public QApplication {
 public:
  using QApplication::QApplication;
  bool notify(QObject* receiver, QEvent* event) override {
    if (inTurn_) return QApplication::notify(receiver, event);
    inTurn_ = true;
    bool answer = false;
    longestTurn = std::max(longestTurn, milliseconds([&] { answer = QApplication::notify(receiver, event); }));
    inTurn_ = false;
    return answer;
  }
  double longestTurn = 0;

 private:
  bool inTurn_ = false;
};

struct Times {
  double undo, slider, fill, filled, save, saved, opening, opened;
};

class Drawing {
 public:
  Drawing(Application& application, QuilloraView& canvas, QuilloraFileManager& store, QSize size, int layers)
      : application_(application), canvas_(canvas), store_(store) {
    CurrentPaper::shared().setPaperSize(size);
    run([&](Done done) { store_.newFile(false, done); });
    Engine_LoadPreset("xmls/pen.01.xml", {});
    canvas_.display();  // a stroke before the next frame would have no brush, and leave a layer blank
    while (bridge_.numberOfLayers() < layers) bridge_.addLayer();
    for (int layer = 1; layer < layers; ++layer) {
      bridge_.setCurrentLayerIndex(layer);
      stroke(0.1 + 0.8 * layer / layers);
    }
    bridge_.setCurrentLayerIndex(layers / 2);
    save();
  }

  Times measure() {
    Times times{};
    times.undo = ofRounds([&] { return frame(Engine_Undo); });
    times.slider =
        ofRounds([&] { return frame([&] { Engine_SetLayerOpacity(bridge_.currentLayerIndex(), 0, 0.5f); }); });
    Engine_SetLayerOpacity(bridge_.currentLayerIndex(), 0, 1);
    times.fill = ofRounds([&] { return fill(times.filled); });
    times.save = ofRounds([&] {
      times.saved = save();
      return application_.longestTurn;
    });
    const QString package = QuilloraDocument::currentDocument()->fileURL();
    std::vector<double> opening, opened;
    for (int i = 0; i < 3; ++i) {
      run([&](Done done) { store_.newFile(false, done); });
      opened.push_back(run([&](Done done) { store_.loadAtPath(package, 0, done); }));
      opening.push_back(application_.longestTurn);
    }
    times.opening = median(opening), times.opened = median(opened);
    return times;
  }

 private:
  double ofRounds(const std::function<double()>& measure) {
    std::vector<double> times;
    for (int i = 0; i < kRounds; ++i) {
      stroke(0.5);
      // Somebody looks at what they drew. Meanwhile what undo needs is packed, in small drawings as in large ones.
      while (Engine_JoinNextLayers() || Engine_MakeNextSurface()) continue;
      std::this_thread::sleep_for(std::chrono::milliseconds(300));
      times.push_back(measure());
    }
    return median(times);
  }
  double frame(const std::function<void()>& change) {
    return milliseconds([&] {
      change();
      canvas_.display();
      glFinish();
    });
  }
  // The longest frame, until the fill has spread over the sheet; `filled`: when it began to spread.
  double fill(double& filled) {
    const QPointF corner = canvas_.quilloraFrame().topLeft() + QPointF(5, 5);
    const float x = float(corner.x()), y = float(corner.y());
    double longest = frame([&] {
      Engine_StartFillAnimation(x, y);
      Engine_FillLayerWithColorAtPosition(bridge_.currentLayerIndex(), {}, x, y, 1, 0, 1);
    });
    filled = longest;
    Engine_PlayFillAnimation();
    const int events = drawingOnCanvas().stackedEvents;
    while (Engine_IsFillAnimationRunning()) {
      const bool waits = drawingOnCanvas().stackedEvents == events;
      const double time = frame([] {});
      if (waits) filled += time;
      longest = std::max(longest, time);
      std::this_thread::sleep_for(std::chrono::milliseconds(waits ? 5 : 0));  // as the canvas waits for its next frame
    }
    return longest;
  }
  double save() {
    return run([&](Done done) { store_.saveWithSynchronization(false, done); });
  }
  // Until it is done; with the frames that come meanwhile.
  double run(const std::function<void(Done)>& operation) {
    application_.longestTurn = 0;
    return milliseconds([&] {
      bool done = false;
      loop().post([&] {
        operation([&](bool worked) {
          if (!worked) qFatal("An operation has failed.");
          done = true;
        });
      });
      while (!done) application_.processEvents(QEventLoop::WaitForMoreEvents);
      canvas_.display();
    });
  }
  // From corner to corner, where the box around it is as large as the sheet.
  void stroke(double bend) {
    const QRectF sheet = canvas_.quilloraFrame();
    constexpr int kSamples = 60;
    for (int i = 0; i <= kSamples; ++i) {
      const double t = double(i) / kSamples, x = t + (bend - 0.5) * t * (1 - t);
      const float at[]{float(sheet.x() + sheet.width() * (0.05 + 0.9 * x)),
                       float(sheet.y() + sheet.height() * (0.05 + 0.9 * t))};
      (i == 0          ? Engine_OnTouchBegan
       : i == kSamples ? Engine_OnTouchEnded
                       : Engine_OnTouchMoved)(time_ += 8, at[0], at[1]);
      if (i % 4 == 0) canvas_.display();
    }
    canvas_.display();
  }

  Application& application_;
  QuilloraView& canvas_;
  QuilloraFileManager& store_;
  QuilloraEngineWrapper& bridge_ = QuilloraEngineWrapper::sharedInstance();
  std::int64_t time_ = 1000;
};

QSize sizeOf(const QString& text) {
  const QStringList sides = text.split('x');
  return {sides.value(0).toInt(), sides.value(1).toInt()};
}

// Nobody feels a shorter standstill, and chance makes a twofold one of 6 ms.
double standstills(double of, double against) {
  constexpr double kUnnoticed = 50;  // milliseconds
  return std::max(of, kUnnoticed) / std::max(against, kUnnoticed);
}

// The whole sheet has to be drawn or read for these: they may take as much longer as it is larger.
void judgeSizes(const Times& large, const Times& small, double larger) {
  goals::atMost("undo, for a pixel: large sheet / small one", large.undo / small.undo / larger, 1.5, "");
  goals::atMost("fill, for a pixel: large sheet / small one", large.fill / small.fill / larger, 1.5, "");
  goals::atMost("standstill of a save: large sheet / small one", standstills(large.save, small.save), 1.5, "");
  goals::atMost("standstill while opening: large sheet / small one", standstills(large.opening, small.opening), 1.5,
                "");
}

void judgeLayers(const Times& many, const Times& two) {
  goals::atMost("undo: many layers / two", many.undo / two.undo, 1.5, "");
  goals::atMost("an opacity slider: many layers / two", many.slider / two.slider, 1.5, "");
  goals::atMost("fill: many layers / two", many.fill / two.fill, 1.5, "");
  goals::atMost("standstill of a save: many layers / two", standstills(many.save, two.save), 1.5, "");
  goals::atMost("standstill while opening: many layers / two", standstills(many.opening, two.opening), 1.5, "");
}

}  // namespace

int main(int argc, char** argv) {
  arrangeMemoryPages();
  qputenv("QT_QPA_PLATFORM", "offscreen");
  Application application(argc, argv);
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
  app.loop.drive();
  auto canvas = make<QuilloraView>(QRectF({}, app.device.screen));
  const auto store = QuilloraFileManager::fileManager();
  std::printf("%-22s %7s %7s %7s %7s %7s %7s %8s %7s   ms\n", "", "undo", "slider", "fill", "filled", "save", "saved",
              "opening", "opened");
  const auto measure = [&](QSize size, int layers) {
    const Times t = Drawing(application, *canvas, *store, size, layers).measure();
    std::printf("%5d x %4d, %2d layers %7.0f %7.0f %7.0f %7.0f %7.0f %7.0f %8.0f %7.0f\n", size.width(), size.height(),
                layers, t.undo, t.slider, t.fill, t.filled, t.save, t.saved, t.opening, t.opened);
    std::fflush(stdout);
    return t;
  };
  const Times small = measure(size / 2, 2), two = measure(size, 2), many = measure(size, layers);
  judgeLayers(many, two);
  judgeSizes(two, small, 4);
  canvas = nullptr;
  app.loop.settle();
  return goals::exitCode();
}
