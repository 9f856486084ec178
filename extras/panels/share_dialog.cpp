#include "extras/panels/share_dialog.h"

#include "kit/animate.h"
#include "kit/input/gesture.h"

namespace {
constexpr double kFarEnough = 100, kFastEnough = 1500, kOutside = -300;
}

QuilloraShareDialogViewController::QuilloraShareDialogViewController(const QString& title, const QString& text,
                                                                     DialogStyle style, DialogAlignment alignment,
                                                                     int margin)
    : QuilloraDialogViewController(title, text, style, alignment, margin), restingX_(panel().frame().x()) {
  delegate = this;
  const auto pan = make<Pan>();
  pan->on(this, "swipe", [this](Gesture& gesture) { panGestureRecognizerAction(static_cast<Pan&>(gesture)); });
  panel().addGestureRecognizer(pan);
}

void QuilloraShareDialogViewController::panGestureRecognizerAction(Pan& pan) {
  const double moved = std::max(0., -pan.translationInView(&view()).x());
  if (pan.state() == Gesture::Began || pan.state() == Gesture::Changed) return moveCardTo(restingX_ - moved);
  const bool leaves =
      pan.state() == Gesture::Ended && (moved > kFarEnough || -pan.velocityInView(&view()).x() >= kFastEnough);
  if (!leaves) return animate({.seconds = 0.3}, [this] { moveCardTo(restingX_); });
  animate(
      {.seconds = 0.1}, [this] { moveCardTo(kOutside); },
      [self = Weak<Dialog>(this)] {
        if (self) self->cancel();
      });
}
