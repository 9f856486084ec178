// Measures how a photograph of 24 megapixels gets onto the canvas and follows the finger, and how the decal box opens.
// Exits with 1 when a goal is missed. libraries: screens
#include <QApplication>
#include <QElapsedTimer>
#include <QThread>
#include <algorithm>
#include <cstdio>

#include "services/memory_pages.h"
#include "tests/support/recorded_desktop.h"
#include "tests/support/screens/application.h"
#include "tools/src/frames.h"

namespace {

constexpr double kFrame = 33, kStandstill = 100, kArrival = 1000;  // milliseconds

class Run {
 public:
  Run() : screen_(startApplication(stage_).viewController()) { rest(); }
  bool missed() const { return missed_; }

  void measurePhotograph() {
    const QTemporaryDir folder;
    QImage(app().bundle.path("quillora.folders.drawing.6.jpg"))
        .scaled(6000, 4000, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
        .save(folder.filePath("photo.jpg"), nullptr, 92);
    stage_.desktop().pick(folder.filePath("photo.jpg"));
    QElapsedTimer clock;
    clock.start();
    double longest = frames_.next([&] { screen_.importer().importFrom(PictureSource::Photos); });
    while (!screen_.importer().visibleImport()) longest = std::max(longest, next([] {}));
    report("a photograph arrives", double(clock.elapsed()), kArrival);
    report("  longest frame meanwhile", longest, kStandstill);
    rest();
    report("  dragged, 99 of 100 frames", nearlyLongestFrame(0), kFrame);
    report("  turned, 99 of 100 frames", nearlyLongestFrame(0.003), kFrame);
    report("  laid down", longestFrameOfTap("OK"), kStandstill);
  }

  void measureDecalBox() {
    longestFrameOfTap("tool.decal");
    report("the decal box opens", longestFrameOfTap("tool.decal"), kFrame);
    report("  its stickers", longestFrameOfTap("tab.stickers"), kFrame);
    longestFrameOfTap("tool.decal");
    screen_.updateColorWithIndex(-1, {1, 0.5, 0, 1}, {}, nullptr);
    rest();
    report("  in another colour", longestFrameOfTap("tool.decal"), kFrame);
  }

 private:
  // One finger that goes round, or two that turn the picture by so many radians in each frame.
  double nearlyLongestFrame(double turn) {
    constexpr int kFrames = 300;
    std::vector<double> times;
    for (int frame = 0; frame <= kFrames; ++frame) {
      const Phase phase = frame == 0 ? Phase::Began : frame == kFrames ? Phase::Ended : Phase::Moved;
      const QPointF middle(512, 384),
          arm = QTransform().rotateRadians(frame * (turn > 0 ? turn : 0.04)).map(QPointF(150, 0));
      QList<Window::Input> fingers{{1, phase, middle + arm}};
      if (turn > 0) fingers.append({2, phase, middle - arm});
      times.push_back(frames_.next([&] { stage_.window().touch(fingers); }));
    }
    std::ranges::sort(times);
    return times[kFrames * 99 / 100];
  }

  double longestFrameOfTap(const QString& name) {
    const QPointF place = stage_.place(name);
    double longest = frames_.next([&] {
      for (Phase phase : {Phase::Began, Phase::Ended}) stage_.window().touch(1, phase, place);
    });
    for (int frame = 0; frame < 30 || screen_.importer().visibleImport(); ++frame)
      longest = std::max(longest, next([] {}));
    rest();
    return longest;
  }

  template <class Do>
  double next(Do fingers) {
    QThread::msleep(5);  // workers have as much time as on a device
    return frames_.next(fingers);
  }
  void rest() {
    stage_.wait(1);
    frames_.paint();
  }
  void report(const char* what, double measured, double goal) {
    std::printf("%-30s %7.1f ms  %.2f of the goal\n", what, measured, measured / goal);
    missed_ |= measured > goal;
  }

  Stage stage_{{.scale = 2}};
  Frames frames_{stage_};
  DrawingPimmViewController& screen_;
  bool missed_ = false;
};

}  // namespace

int main(int argc, char** argv) {
  arrangeMemoryPages();
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  Run run;
  run.measurePhotograph();
  run.measureDecalBox();
  return run.missed() ? 1 : 0;
}
