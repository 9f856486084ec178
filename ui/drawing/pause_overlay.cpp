#include "ui/drawing/pause_overlay.h"

#include "kit/animate.h"
#include "kit/widgets.h"
#include "services/app.h"

namespace {

constexpr double kSpinner = 36;

// Tracing paper with a wheel that turns. It fades within a clear view, which takes every touch all the while.
Ref<View> makeVeil(QRectF frame) {
  auto veil = make<View>(frame), paper = make<View>(frame);
  paper->setBackgroundColor(app().bundle.color("tracing"));
  paper->setAlpha(0);
  auto wheel = make<Spinner>(kSpinner);
  wheel->setCenter(frame.center());
  wheel->start();
  paper->addSubview(wheel);
  veil->addSubview(paper);
  return veil;
}

void fade(View& veil, double alpha, std::function<void()> done) {
  animate(
      {}, [&] { veil.subviews().first()->setAlpha(alpha); }, std::move(done));
}

}  // namespace

void PauseOverlay::pause(std::function<void()> done) {
  ++requests_;
  if (forbidden_ || veil_) {
    if (done) done();
    return;
  }
  {
    NoAnimation none;
    veil_ = makeVeil(host_.bounds());
    host_.addSubview(veil_);
  }
  fade(*veil_, 1, std::move(done));
}

void PauseOverlay::resume(std::function<void()> done) {
  if (requests_ > 0) --requests_;
  if (requests_ > 0 || !veil_) {
    if (done) done();
    return;
  }
  const auto veil = std::exchange(veil_, nullptr);
  fade(*veil, 0, [veil, done = std::move(done)] {
    veil->removeFromSuperview();
    if (done) done();
  });
}
