#include "screens/gallery/drawings/drop_targets.h"

#include "kit/animate.h"

namespace {
constexpr QMarginsF kReach(6, 16, 6, 16);  // sideways up to the neighbour's
constexpr double kOverButton = 0.5;        // scale and alpha of the drawing
}  // namespace

Button* DropTargets::buttonAt(QPointF point, View* space) const {
  for (const auto& button : buttons_)
    if (button->alpha() > 0 && (button->bounds() + kReach).contains(button->convertPointFromView(point, space)))
      return button.get();
  return nullptr;
}

void DropTargets::follow(View& drawing, QPointF finger) {
  Button* const before = std::exchange(underFinger_, buttonAt(finger, drawing.superview()));
  if (before == underFinger_) return;
  if (before) before->setHighlighted(false);
  if (underFinger_) underFinger_->setHighlighted(true);
  if (before && underFinger_) return;
  const double factor = underFinger_ ? kOverButton : 1 / kOverButton;
  animate({.touches = true}, [&] {
    drawing.setTransform(drawing.transform() * QTransform::fromScale(factor, factor));
    drawing.setAlpha(drawing.alpha() * factor);
  });
}

void DropTargets::reset() {
  if (underFinger_) std::exchange(underFinger_, nullptr)->setHighlighted(false);
}
