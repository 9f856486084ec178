#include "ui/drawing/pause_overlay.h"

#include "kit/animate.h"
#include "services/app.h"

void PauseOverlay::pause(std::function<void()> done) {
  ++requests_;
  if (forbidden_ || veil_) {
    if (done) done();
    return;
  }
  veil_ = make<View>(host_.bounds());
  veil_->setBackgroundColor(app().bundle.color("tracing"));
  veil_->setAlpha(0);
  host_.addSubview(veil_);  // takes every touch
  animate(
      {}, [this] { veil_->setAlpha(1); }, std::move(done));
}

void PauseOverlay::resume(std::function<void()> done) {
  if (requests_ > 0) --requests_;
  if (requests_ > 0 || !veil_) {
    if (done) done();
    return;
  }
  auto veil = std::exchange(veil_, nullptr);
  animate(
      {}, [&] { veil->setAlpha(0); },
      [veil, done = std::move(done)] {
        veil->removeFromSuperview();
        if (done) done();
      });
}
