#pragma once
// Cards side by side, one of them in the middle. A wheel has no finger whose lifting would tell where to rest: it turns
// card by card.

#include "services/app.h"
#include "ui/common/look.h"

class CardRow : public DrawingPimmScrollView {
 public:
  using DrawingPimmScrollView::DrawingPimmScrollView;
  std::function<void(int by)> turn;  // 0: the card that is nearest comes to rest, since a glide was stopped

  bool wheelMoved(const Wheel& wheel) override {
    constexpr double kPause = 0.3;  // seconds from card to card, where no notch tells them apart
    if (dragging()) return true;
    const double way = std::abs(wheel.delta.x()) > std::abs(wheel.delta.y()) ? wheel.delta.x() : wheel.delta.y();
    const bool isDue = way != 0 && (wheel.notches > 0 || loop().now() - turned_ >= kPause);
    if (isDue) turned_ = loop().now();
    const int step = !isDue ? 0 : way < 0 ? 1 : -1;
    for (int notch = 0; notch < std::max(1, wheel.notches); ++notch) turn(step);
    return true;
  }

  void touchesEnded(const Touches&, const TouchEvent&) override {
    if (!dragging()) turn(0);
  }

 private:
  double turned_ = -1;
};
