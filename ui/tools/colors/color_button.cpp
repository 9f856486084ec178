#include "ui/tools/colors/color_button.h"

#include "kit/animate.h"
#include "ui/common/look.h"

namespace {
constexpr double kSelected = 42, kSelectedAlone = 38, kAdjacent = 24, kRim = 3;  // points; the diameters count the rim
constexpr double kPressedScale = 0.9;

bool hasRoomForTwo(const View& button) { return button.height() >= 2 * kSelected; }

void fillWithPaint(ImageView& patch, const ColorComponents& color) {
  const double side = patch.width() - 2 * kRim;
  patch.setImage(imageNamed("Fond-Color", {side, side}).tinted(opaqueColor(color)));
}
}  // namespace

QuilloraColorButtonView::QuilloraColorButtonView(QRectF frame)
    : DrawingPimmButton(frame),
      selectedColorView_(hasRoomForTwo(*this) ? addPatch(24, kSelected) : addPatch(height() / 2, kSelectedAlone)),
      adjacentColorView_(addPatch(68, kAdjacent)),
      autoMark_(make<ImageView>(imageNamed("bt.autocolor.on", {20, 20}).asTemplate())),
      pipetteButton_(makeIconButton("bt.pipette", {width() / 2 - 20, 52, 40, 40})) {
  adjacentColorView_->setHidden(true);
  autoMark_->setCenter(selectedColorView_->bounds().center());
  autoMark_->setHidden(true);
  selectedColorView_->addSubview(autoMark_);
  pipetteButton_->setName("pipette");
  pipetteButton_->setCornerRadius(pipetteButton_->width() / 2);
  pipetteButton_->on(UpInside, this, "pipette", [this] { colorDelegate_->clickOnPipetteButton(); });
  addSubview(pipetteButton_);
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
  constexpr int kLight = 170;
  autoMark_->setTintColor(qGray(opaqueColor(selected).rgb()) > kLight ? colorNamed("ink") : Qt::white);
  autoMark_->setHidden(true);
  showAdjacent(adjacent);
}

void QuilloraColorButtonView::setEraseColorMode() {
  selectedColorView_->setImage(imageNamed("bt.color.eraser"));
  autoMark_->setHidden(true);
  showAdjacent(false);
}

void QuilloraColorButtonView::setAutoColorMode() {
  autoMark_->setHidden(false);
  showAdjacent(false);
}

void QuilloraColorButtonView::showAdjacent(bool exists) {
  hasAdjacent_ = exists;
  adjacentColorView_->setHidden(!exists || !pipetteButton_->hidden() || !hasRoomForTwo(*this));
}

void QuilloraColorButtonView::updateColorDelegate(Delegate<QuilloraColorButtonViewDelegate> delegate) {
  colorDelegate_ = delegate;
  colorDelegate_->updateColorButtonView(*this);
}

void QuilloraColorButtonView::setPipetteColor(const QColor& color) { pipetteButton_->setBackgroundColor(color); }

void QuilloraColorButtonView::setPipetteButtonHidden(bool hidden) {
  pipetteButton_->setHidden(hidden);
  showAdjacent(hasAdjacent_);
}

void QuilloraColorButtonView::stateChanged() {
  const double scale = highlighted() ? kPressedScale : 1;
  animate({.seconds = 0.1, .touches = true},
          [&] { selectedColorView_->setTransform(QTransform::fromScale(scale, scale)); });
}
