// Draws with a pen for ten seconds in the real window and measures how long each of its samples takes until the frame
// that shows it is on the screen; and on straight lines, until there is ink at its place. Then it moves the paper: that
// must follow the hand as closely as a stroke does.
// Under Xvfb: xvfb-run -a -s "-screen 0 1600x1200x24" tools/stroke_latency; on a busy machine after "chrt -r 5"
// libraries: app
#include <QApplication>
#include <QCommandLineParser>
#include <QPointingDevice>
#include <QScreen>
#include <QTabletEvent>
#include <QTemporaryDir>
#include <QTimer>
#include <QWheelEvent>
#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <thread>

#include "app/delegate.h"
#include "kit/window/desktop_window.h"
#include "services/app.h"
#include "services/memory_pages.h"
#include "tools/src/goals.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/wash_rehearsal.h"

namespace {

using Clock = std::chrono::steady_clock;
constexpr double kGoal = 33, kMedianGoal = 16;  // milliseconds
constexpr double kInkGoal = 15;                 // milliseconds; nothing is held back …
constexpr double kWashGoal = 25;                // … but a wash takes longer to draw
constexpr double kGuideGoal = 1.25;             // of the median without one
constexpr double kPaperGoal = 1.25;             // of the first brush's median
constexpr int kRate = 200;                      // samples a second, as good pens give them

// Loops over most of the sheet, at the speed of a hand that draws large shapes.
QPointF penAt(double seconds) { return {512 + 300 * std::sin(seconds * 1.9), 400 + 230 * std::sin(seconds * 2.7 + 1)}; }

using Path = std::function<QPointF(double seconds)>;  // on the sheet

std::optional<QPointF> placeToGrab(const QuilloraRuler* ruler) {
  for (int y = 200; ruler && y < 600; y += 10)
    for (int x = 300; x < 720; x += 10)
      if (ruler->hitTest(QPointF(x, y))) return QPointF(x, y);
  return {};
}

struct Times {
  double median, nearlyAll;  // milliseconds; 99 of 100
};

class Replay : public QObject {
 public:
  Replay(DesktopWindow& host, double seconds, Path path)
      : host_(host), path_(std::move(path)), sent_(std::size_t(seconds * kRate)) {
    host.installEventFilter(this);
    connect(&host, &QOpenGLWindow::frameSwapped, this, [this] { frameShown(); });
  }

  void run() {
    std::thread hand([this] { draw(); });
    while (shown_ < sent_.size()) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    hand.join();
  }

  const std::vector<double>& times() const { return times_; }
  Times print(const QString& preset) {
    std::sort(times_.begin(), times_.end());
    const double median = times_[times_.size() / 2], most = times_[times_.size() * 99 / 100];
    std::printf(
        "%-22s %5zu samples in %4d frames   median %6.1f ms (%g)   99 of 100 %6.1f ms (%g)   worst %6.1f ms%s\n",
        qPrintable(preset), times_.size(), frames_, median, kMedianGoal, most, kGoal, times_.back(),
        goals::judge(median <= kMedianGoal && most <= kGoal));
    std::fflush(stdout);
    return {times_[times_.size() / 2], times_[times_.size() * 99 / 100]};
  }

 protected:
  QPoint placeOf(std::size_t sample) const { return inWindow(path_(double(sample) / kRate)).toPoint(); }
  // How many samples the window shows: all that were taken before this frame.
  virtual std::size_t countShown(std::size_t taken) { return taken; }

  DesktopWindow& host_;

 private:
  // On a thread of its own, because a pen doesn't wait for the program.
  void draw() {
    const Clock::time_point start = Clock::now();
    for (std::size_t i = 0; i < sent_.size(); ++i) {
      const double seconds = double(i) / kRate;
      std::this_thread::sleep_until(start + std::chrono::duration<double>(seconds));
      const bool first = i == 0, last = i + 1 == sent_.size();
      const QPointF at = inWindow(path_(seconds));
      auto* event =
          new QTabletEvent(first  ? QEvent::TabletPress
                           : last ? QEvent::TabletRelease
                                  : QEvent::TabletMove,
                           &pen_, at, at, 0.3 + 0.1 * std::sin(seconds * 5), 30, 20, 0, 0, 0, Qt::NoModifier,
                           first || last ? Qt::LeftButton : Qt::NoButton, last ? Qt::NoButton : Qt::LeftButton);
      event->setTimestamp(quint64(1000 + seconds * 1000));
      sent_[i] = Clock::now();
      QCoreApplication::postEvent(&host_, event);
    }
  }

  // From the sheet, which stands in the middle.
  QPointF inWindow(QPointF onSheet) const {
    const double scale = std::min(host_.width() / 1024., host_.height() / 768.);
    return QPointF(host_.width(), host_.height()) / 2 + (onSheet - QPointF(512, 384)) * scale;
  }

  bool eventFilter(QObject*, QEvent* event) override {
    taken_ += event->type() == QEvent::TabletPress || event->type() == QEvent::TabletMove ||
              event->type() == QEvent::TabletRelease;
    return false;
  }

  void frameShown() {
    frames_ += taken_ > shown_;
    for (const std::size_t shown = countShown(taken_); shown_ < shown; ++shown_)
      times_.push_back(std::chrono::duration<double, std::milli>(Clock::now() - sent_[shown_]).count());
  }

  Path path_;
  std::vector<Clock::time_point> sent_;
  std::vector<double> times_;
  std::size_t taken_ = 0, shown_ = 0;
  int frames_ = 0;
  const QPointingDevice pen_{
      "pen", 1, QInputDevice::DeviceType::Stylus, QPointingDevice::PointerType::Pen, QInputDevice::Capability::Pressure,
      1,     3};
};

// A frame after a sample may still lack its ink. This looks at the screen.
class Line : public Replay {
 public:
  static constexpr double kSeconds = 0.6, kSpeed = 1000;  // points a second

  Line(DesktopWindow& host, QPointF start)
      : Replay(host, kSeconds, [start](double seconds) { return start + QPointF(kSpeed * seconds, 0); }),
        paper_(look()) {}

 private:
  QImage look() const {
    const QPoint from = placeOf(0), to = placeOf(std::size_t(kSeconds * kRate));
    return host_.screen()
        ->grabWindow(host_.winId(), from.x(), from.y(), to.x() - from.x(), 1)
        .toImage()
        .convertToFormat(QImage::Format_Grayscale8);
  }
  std::size_t countShown(std::size_t taken) override {
    constexpr int kInk = 24;                                   // darker than the paper
    if (taken == std::size_t(kSeconds * kRate)) return taken;  // it was lifted
    const QImage now = look();
    int end = now.width() - 1;
    while (end >= 0 && paper_.constBits()[end] - now.constBits()[end] < kInk) --end;
    std::size_t shown = 0;
    while (shown < taken && placeOf(shown).x() <= placeOf(0).x() + end) ++shown;
    return shown;
  }

  const QImage paper_;
};

void holdSpace(DesktopWindow& host, bool down) {
  QKeyEvent key(down ? QEvent::KeyPress : QEvent::KeyRelease, Qt::Key_Space, Qt::NoModifier, " ");
  QCoreApplication::sendEvent(&host, &key);
}

// A page that is wholly in sight wouldn't move.
void lookCloser(DesktopWindow& host) {
  const QPointF middle(host.width() / 2., host.height() / 2.);
  QWheelEvent wheel(middle, host.mapToGlobal(middle), {}, {0, 600}, Qt::NoButton, Qt::ControlModifier,
                    Qt::NoScrollPhase, false);
  QCoreApplication::sendEvent(&host, &wheel);
}

void waitFor(double seconds) {
  QEventLoop waiting;
  QTimer::singleShot(int(seconds * 1000), &waiting, &QEventLoop::quit);
  waiting.exec();
}

}  // namespace

int main(int argc, char** argv) {
  arrangeMemoryPages();
  DesktopWindow::prepare();
  QApplication application(argc, argv);
  QCommandLineParser options;
  options.setApplicationDescription("Measures the time from a pen's sample to the frame that shows it.");
  options.addPositionalArgument("presets", "Brushes to draw with: pencil.01 …", "[presets…]");
  const QCommandLineOption scale("scale", "Pixels a point.", "pixels", "2");
  const QCommandLineOption length("seconds", "Length of the stroke.", "seconds", "10");
  const QCommandLineOption guide("guide", "Also with this guide: line, circle, symmetry …", "name");
  const QCommandLineOption size("window", "The window's size.", "size", "1024x768");
  options.addOptions({scale, length, guide, size});
  options.addHelpOption();
  options.process(application);
  QStringList presets = options.positionalArguments();
  if (presets.isEmpty()) presets = {"pencil.01", "marker.02", "watercolor.01"};

  QTemporaryDir home;
  App theApp({home.path(), {}});
  Scope scope(theApp);
  theApp.device.scale = options.value(scale).toDouble();
  theApp.loop.drive();
  const auto window = make<Window>();
  auto delegate = make<DrawingPimmAppDelegate>();
  bool missed = false;
  {
    DesktopWindow host(*window);
    host.framesASecond = 1000;  // the screen isn't measured
    delegate->applicationDidFinishLaunching(*window);
    host.resize(options.value(size).section('x', 0, 0).toInt(), options.value(size).section('x', 1).toInt());
    host.show();
    delegate->viewController().viewControllerDidBecomeActive();
    QuilloraView* canvas = nullptr;
    while (!canvas || !canvas->isInitialized()) {
      waitFor(0.1);
      canvas = delegate->viewController().quilloraView();
    }
    const auto washes = make<WashRehearsal>(*window);
    waitFor(3);  // somebody who has just started it looks around first
    auto& screen = delegate->viewController();
    auto measure = [&](const QString& what, QPointF start = penAt(0)) {
      waitFor(0.5);
      Replay replay(host, options.value(length).toDouble(),
                    [start](double seconds) { return penAt(seconds) - penAt(0) + start; });
      replay.run();
      const Times times = replay.print(what);
      waitFor(0.5);
      return times;
    };
    double height = 150;  // where the sheet is still white
    for (auto& preset : presets) {
      screen.loadPreset(preset, false);
      std::vector<double> times;
      for (int i = 0; i < 4; ++i) {
        waitFor(0.5);
        Line line(host, {212, height += 500. / double(4 * presets.size())});
        line.run();
        times.insert(times.end(), line.times().begin(), line.times().end());
      }
      std::ranges::sort(times);
      const bool isWet = toolOf(PresetName::fromFile(preset)).staysWet;
      goals::atMost((preset + ", until there is ink").toStdString(), times[times.size() / 2],
                    isWet ? kWashGoal : kInkGoal);
    }
    std::optional<double> first;
    for (auto& preset : presets) {
      screen.loadPreset(preset, false);
      const double free = measure(preset).median;
      if (!first) first = free;
      if (!options.isSet(guide)) continue;
      screen.loadRuler(options.value(guide));
      missed |= measure("  with the guide").median > kGuideGoal * free;
      screen.guides().removeRuler();
    }
    if (options.isSet(guide)) {
      screen.loadRuler(options.value(guide));
      if (const auto grip = placeToGrab(screen.guides().rulerViewController().ruler()))
        missed |=
            measure("dragging the guide", *grip - window->root().bounds().center() + QPointF(512, 384)).nearlyAll >
            kGoal;
    }
    lookCloser(host);
    holdSpace(host, true);
    missed |= measure("moving the paper").median > kPaperGoal * *first;
    holdSpace(host, false);
    host.hide();
  }
  delegate = nullptr;
  theApp.loop.settle();
  return missed || goals::exitCode();
}
