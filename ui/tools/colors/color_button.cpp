#include "ui/tools/colors/color_button.h"

#include "kit/animate.h"
#include "ui/common/look.h"

namespace {
constexpr double kSelected = 42, kAdjacent = 24, kRim = 3;  // points; the diameters count the rim
constexpr double kPressedScale = 0.9;

void fillWithPaint(ImageView& patch, const ColorComponents& color) {
  const double side = patch.width() - 2 * kRim;
  patch.setImage(imageNamed("Fond-Color", {side, side}).tinted(opaqueColor(color)));
}
}  // namespace

QuilloraColorButtonView::QuilloraColorButtonView(QRectF frame)
    : DrawingPimmButton(frame),
      selectedColorView_(addPatch(24, kSelected)),
      adjacentColorView_(addPatch(68, kAdjacent)) {
  adjacentColorView_->setHidden(true);
}

// A white dish with a hairline, so that white paint can be seen, too.
Ref<ImageView> QuilloraColorButtonView::addPatch(double y, double diameter) {
  auto patch = make<ImageView>(QRectF(0, 0, diameter, diameter));
  patch->setCenter({width() / 2, y});
  dressPicture(*patch, diameter / 2);
  patch->setContentMode(Fill::Center);
  patch->setUserInteractionEnabled(false);
  addSubview(patch);
  return patch;
}

void QuilloraColorButtonView::setSelectedColor(const ColorComponents& selected, const ColorComponents* adjacent) {
  fillWithPaint(*selectedColorView_, selected);
  if (adjacent) fillWithPaint(*adjacentColorView_, *adjacent);
  adjacentColorView_->setHidden(!adjacent);
}

void QuilloraColorButtonView::setEraseColorMode() {
  selectedColorView_->setImage(imageNamed("bt.color.eraser"));
  adjacentColorView_->setHidden(true);
}

void QuilloraColorButtonView::stateChanged() {
  const double scale = highlighted() ? kPressedScale : 1;
  animate({.seconds = 0.1, .touches = true},
          [&] { selectedColorView_->setTransform(QTransform::fromScale(scale, scale)); });
}
