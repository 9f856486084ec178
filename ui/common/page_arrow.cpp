#include "ui/common/page_arrow.h"

#include "ui/common/look.h"

Ref<DrawingPimmButton> makePageArrow(bool forward, QPointF center) {
  constexpr double kSide = 46;
  auto arrow = makeIconButton(forward ? "fm.bt.next" : "fm.bt.back", {0, 0, kSide, kSide});
  arrow->setName(forward ? "page.next" : "page.previous");
  arrow->setCenter(center);
  arrow->setBackgroundColor(QColor(255, 255, 255, 230));
  arrow->setCornerRadius(kSide / 2);
  arrow->setShadow({QColor(0, 0, 0, 26), 3, {}});  // it may lie on white paper
  return arrow;
}
