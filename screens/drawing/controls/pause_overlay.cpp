#include "screens/drawing/controls/pause_overlay.h"

#include "kit/animate.h"
#include "kit/controls/widgets.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"

namespace {

constexpr double kSpinner = 36;

// Tracing paper with a wheel that turns. It fades within a clear view, which takes every touch all the while.
Ref<View> makeOverlay(QRectF frame) {
  auto overlay = make<View>(frame), paper = make<View>(frame);
  overlay->setAutoresizingMask(kFills);
  paper->setAutoresizingMask(kFills);
  paper->setBackgroundColor(app().bundle.color("tracing"));
  paper->setAlpha(0);
  auto wheel = make<Spinner>(kSpinner);
  wheel->setCenter(frame.center());
  wheel->setAutoresizingMask(kStaysCentered);
  wheel->start();
  paper->addSubview(wheel);
  overlay->addSubview(paper);
  return overlay;
}

void fade(View& overlay, double alpha, std::function<void()> done) {
  animate(
      {}, [&] { overlay.subviews().first()->setAlpha(alpha); }, std::move(done));
}

}  // namespace

void PauseOverlay::pause(std::function<void()> done) {
  ++requests_;
  if (forbidden_ || overlay_) {
    if (done) done();
    return;
  }
  {
    NoAnimation none;
    overlay_ = makeOverlay(host_.bounds());
    host_.addSubview(overlay_);
  }
  presentOverlay(*overlay_, {});
  fade(*overlay_, 1, std::move(done));
}

void PauseOverlay::resume(std::function<void()> done) {
  if (requests_ > 0) --requests_;
  if (requests_ > 0 || !overlay_) {
    if (done) done();
    return;
  }
  const auto overlay = std::exchange(overlay_, nullptr);
  withdrawOverlay(*overlay);
  fade(*overlay, 0, [overlay, done = std::move(done)] {
    overlay->removeFromSuperview();
    if (done) done();
  });
}
