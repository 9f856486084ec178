#include "ui/tools/colors/color_button.h"

#include "kit/animate.h"
#include "ui/common/look.h"

namespace {
constexpr double kSelected = 42, kSelectedAlone = 38, kAdjacent = 24;  // points
constexpr double kPressedScale = 0.9;

bool hasRoomForTwo(const View& button) { return button.height() >= 2 * kSelected; }
}  // namespace

QuilloraColorButtonView::QuilloraColorButtonView(QRectF frame)
    : DrawingPimmButton(frame),
      selectedColorView_(hasRoomForTwo(*this) ? addDish(24, kSelected) : addDish(height() / 2, kSelectedAlone)),
      adjacentColorView_(addDish(68, kAdjacent)),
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

Ref<PaintDish> QuilloraColorButtonView::addDish(double y, double diameter) {
  auto dish = make<PaintDish>(diameter);
  dish->setCenter({width() / 2, y});
  addSubview(dish);
  return dish;
}

void QuilloraColorButtonView::setSelectedColor(const ColorComponents& selected, const ColorComponents* adjacent) {
  selectedColorView_->setPaint(opaqueColor(selected));
  if (adjacent) adjacentColorView_->setPaint(opaqueColor(*adjacent));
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
