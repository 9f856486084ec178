// libraries: ui/canvas
// A sheet of paper in a window and nothing around it, for trying the canvas:
// tools/sketch [--preset NAME] [--latency]
//
// Keys: 1 to 9 and 0 brushes, f lasso fill, c cutter, g gradient, l straight
// lines, d direction lock, u undo, r redo.
// --latency draws a ten-second stroke by itself and prints how long its samples
// took from Qt's event to the screen.

#include <QApplication>
#include <QCommandLineParser>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QTimer>
#include <cmath>
#include <cstdio>
#include <thread>

#include "kit/window/desktop_window.h"
#include "services/app.h"
#include "ui/canvas/quillora_view.h"
#include "ui/canvas/stylus/stylus_state.h"

namespace {

const QStringList kBrushes{"pen.01",   "pencil.02", "marker.01",   "penbrush.01",   "pastel.01",
                           "paint.01", "ink.04",    "airbrush.01", "watercolor.01", "smudge.01"};

struct Sketch : Object, QuilloraViewDelegate {
  Ref<QuilloraView> canvas = make<QuilloraView>(QRectF({}, app().device.screen));
  PresetName preset{"pen.01"};
  std::function<void()> rendered;

  void choose(const QString& name) {
    preset = {name};
    canvas->setCutting(name == "cutter");
    Engine_LoadPreset(preset.path().toStdString(), {});
    canvas->setNeedsDisplay();
  }
  PresetName presetNameOfView(QuilloraView&) override { return preset; }
  void viewDidPickColor(QuilloraView&, QColor color) override {
    Engine_SetColor(color.redF(), color.greenF(), color.blueF());
  }
  void viewDidRender(QuilloraView&) override {
    if (rendered) rendered();
  }
  bool key(const QKeyEvent& event) {
    const int key = event.key();
    if (key >= Qt::Key_0 && key <= Qt::Key_9) choose(kBrushes[(key - Qt::Key_0 + 9) % 10]);
    if (key == Qt::Key_F) choose("fill");
    if (key == Qt::Key_C) choose("cutter");
    if (key == Qt::Key_G) canvas->setUsingGradient(!canvas->usingGradient());
    if (key == Qt::Key_L) canvas->straightRulerEnable = !canvas->straightRulerEnable;
    if (key == Qt::Key_D) canvas->setDirectionLocked(!canvas->directionLocked());
    if (key == Qt::Key_U) canvas->undo();
    if (key == Qt::Key_R) canvas->redo();
    return true;
  }
};

// Draws a stroke by itself: a thread posts the mouse's events at the rate of a
// good pen, however busy the window is, and each is looked for in the swap that
// brings it to the screen.
class LatencyTest : public QObject {
 public:
  LatencyTest(DesktopWindow& host, Sketch& sketch) : host_(host), sent_(kRate * kSeconds + 2) {
    sketch.rendered = [this] { drawn_ = arrived_; };
    connect(&host, &QOpenGLWindow::frameSwapped, this, [this] {
      frames_ += drawn_ > shown_;
      for (; shown_ < drawn_; ++shown_) latencies_.push_back(now() - sent_[shown_]);
    });
    host.installEventFilter(this);
    QTimer::singleShot(1500, this, [this] {
      clock_.start();
      hand_ = std::thread([this] { draw(); });
    });
  }
  ~LatencyTest() override {
    if (hand_.joinable()) hand_.join();
  }

 private:
  static constexpr int kRate = 250, kSeconds = 10;

  double now() const { return double(clock_.nsecsElapsed()) / 1e6; }

  void draw() {
    const auto begin = std::chrono::steady_clock::now();
    const int last = int(sent_.size()) - 1;
    const double width = host_.width(), height = host_.height();
    for (int i = 0; i <= last; ++i) {
      const double part = double(i) / last, angle = part * 40, radius = (0.1 + 0.3 * part) * height;
      const QPointF at(width / 2 + radius * std::cos(angle), height / 2 + radius * std::sin(angle * 1.1));
      const auto type = i == 0 ? QEvent::MouseButtonPress : i == last ? QEvent::MouseButtonRelease : QEvent::MouseMove;
      sent_[i] = now();
      QCoreApplication::postEvent(
          &host_, new QMouseEvent(type, at, at, type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton,
                                  i == last ? Qt::NoButton : Qt::LeftButton, Qt::NoModifier));
      std::this_thread::sleep_until(begin + std::chrono::microseconds(1000000 / kRate) * (i + 1));
    }
    QMetaObject::invokeMethod(this, [this] { QTimer::singleShot(500, this, [this] { report(); }); });
  }

  bool eventFilter(QObject*, QEvent* event) override {
    const auto type = event->type();
    if (type == QEvent::MouseMove || type == QEvent::MouseButtonPress || type == QEvent::MouseButtonRelease) ++arrived_;
    return false;
  }

  void report() {
    std::sort(latencies_.begin(), latencies_.end());
    auto at = [this](double part) { return latencies_[std::size_t(part * double(latencies_.size() - 1))]; };
    std::printf("samples %zu, shown %zu in %d frames\n", sent_.size(), latencies_.size(), frames_);
    std::printf("median %.1f ms\np99 %.1f ms, goal 33\nworst %.1f ms\n", at(0.5), at(0.99), at(1));
    QCoreApplication::quit();
  }

  DesktopWindow& host_;
  QElapsedTimer clock_;
  std::thread hand_;
  std::vector<double> sent_, latencies_;  // ms
  int arrived_ = 0, drawn_ = 0, shown_ = 0, frames_ = 0;
};

}  // namespace

int main(int argc, char** argv) {
  DesktopWindow::prepare();
  QApplication application(argc, argv);
  QCommandLineParser options;
  options.addHelpOption();
  options.addOptions({{"preset", "Brush to start with.", "name", "pen.01"}, {"latency", "Measures a stroke."}});
  options.process(application);

  App theApp;
  Scope scope(theApp);
  auto window = make<Window>();
  DesktopWindow host(*window);
  auto sketch = make<Sketch>();
  sketch->preset = {options.value("preset")};
  sketch->canvas->quilloraDelegate = sketch.get();
  drawingHost().drawingOpened = true;
  QuilloraStylusState::shared().pressureEnabled = true;
  window->root().addSubview(sketch->canvas);
  host.onKey = [&](const QKeyEvent& event) { return sketch->key(event); };
  theApp.loop.drive();
  host.show();
  sketch->canvas->setNeedsDisplay();
  std::unique_ptr<LatencyTest> test;
  if (options.isSet("latency")) test = std::make_unique<LatencyTest>(host, *sketch);
  const int result = QApplication::exec();
  theApp.loop.settle();
  return result;
}
