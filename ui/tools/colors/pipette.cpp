#include "ui/tools/colors/pipette.h"

#include "ui/common/look.h"

namespace {
constexpr QSizeF kSize{120, 120};
constexpr QPointF kCross{60, 60};
}  // namespace

QuilloraPipetteView::QuilloraPipetteView()
    : View(QRectF({}, kSize)),
      colorVariableImageView_(make<ImageView>(imageNamed("pipette-color", kSize).asTemplate())) {
  setUserInteractionEnabled(false);
  setColor(colorNamed("r_background"));
  addSubview(colorVariableImageView_);
  addSubview(make<ImageView>(imageNamed("pipette-item", kSize)));
}

void QuilloraPipetteViewController::loadView() {
  ring_->setAnchor(kCross);
  setView(ring_);
}

void QuilloraPipetteViewController::updatePosition(QPointF point, const QColor& color) {
  ring_->setPosition(point);
  ring_->setColor(color.alpha() > 0 ? color : colorNamed("r_background"));
  currentColorComponents_ = {color.redF(), color.greenF(), color.blueF(), color.alphaF()};
  delegate->pipetteColorHasBeenSet(color);
}

void QuilloraPipetteViewController::cancel() {
  currentColorComponents_ = {};
  delegate->pipetteDidCancel(*this);
}

void QuilloraPipetteViewController::onViewWillDisappear() {
  delegate->pipetteDidDismiss(*this, currentColorComponents_);
  manager->pipetteDidDismiss(*this, currentColorComponents_);
}
