#include "kit/window/seen_touches.h"

#include "services/app.h"

namespace {
constexpr double kLate = 0.05, kLost = 1;  // seconds after a frame was due
}  // namespace

void SeenTouches::touch(const QList<Window::Input>& touches) {
  if (!window_ || touches.isEmpty()) return;
  const bool isLate = due_ && loop().now() - *due_ >= kLate && mayBeElsewhere_();
  if (touches.first().phase == Phase::Cancelled) {
    lose();
  } else if (isLate || !unseen_.isEmpty()) {
    // Counted from the first one: a desktop that stood still tells of the hand again before it shows a frame.
    if (unseen_.isEmpty()) loop().after(kLost - kLate, this, "unseen", [this] { lose(); });
    unseen_ += touches;
    return;
  }
  window_->touch(touches);
}

void SeenTouches::frameIsDue() {
  if (!due_) due_ = loop().now();
}

void SeenTouches::frameComes() {
  due_.reset();
  if (unseen_.isEmpty()) return;
  loop().after(0, this, "unseen", [this] {
    if (window_) window_->touch(std::exchange(unseen_, {}));
  });
}

void SeenTouches::lose() {
  loop().cancel(this, "unseen");
  for (auto& touch : unseen_) touch.phase = Phase::Cancelled;
  if (window_ && !unseen_.isEmpty()) window_->touch(std::exchange(unseen_, {}));
}
