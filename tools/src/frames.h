#pragma once
// Frames of a stage as the window paints them, and what they cost.

#include <ctime>

#include "tests/support/stage.h"

// Of the main thread's processor time: other programs on the machine don't change it.
inline double milliseconds() {
  timespec now{};
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) * 1e3 + double(now.tv_nsec) / 1e6;
}

class Frames {
 public:
  explicit Frames(Stage& stage) : stage_(stage) {}
  void paint() {
    QPainter painter(&screen_);
    for (const QRect& change : stage_.window().changes(screen_.size()))
      stage_.window().paint(painter, screen_.size(), change);
  }
  // Returns its milliseconds. `before`: what fingers do, too.
  template <class Do>
  double next(Do before) {
    const double start = milliseconds();
    before();
    stage_.app().loop.step(1 / 60.0);
    paint();
    return milliseconds() - start;
  }
  double next() {
    return next([] {});
  }

 private:
  Stage& stage_;
  QImage screen_{(stage_.app().device.screen * 2).toSize(), QImage::Format_RGB32};
};
