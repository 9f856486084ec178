#include "ui/tools/layer_button.h"

#include "kit/animate.h"
#include "ui/common/look.h"

namespace {
constexpr double kQuiet = 0.45;  // a setting that is as it was at first

Image layerBlendImage(int mode) {
  return imageNamed(mode == 1 || mode == 5 ? "ql20.blending.darken.32"
                    : mode == 2            ? "bt.layer.screen"
                                           : "ql20.blending.normal.32");
}
}  // namespace

QuilloraLayerButton::QuilloraLayerButton() : Control(QRectF({}, kSize)) {
  selectedView_ = make<View>(bounds());
  selectedView_->setBackgroundColor(colorNamed("blush"));
  selectedView_->setUserInteractionEnabled(false);
  selectedView_->setAlpha(0);
  auto edge = make<View>(QRectF(0, 0, 3, kSize.height()));
  edge->setBackgroundColor(colorNamed("accent"));
  selectedView_->addSubview(edge);
  auto separator = makeHairline({14, kSize.height() - 1, kSize.width() - 14, 1});

  containerView_ = make<View>(QRectF({14, 8}, kThumbnail));
  dressPicture(*containerView_, 5);
  containerView_->setUserInteractionEnabled(false);
  imageView_ = make<ImageView>(containerView_->bounds());
  imageView_->setContentMode(Fill::AspectFit);
  containerView_->addSubview(imageView_);

  for (const Ref<View>& view : QList<Ref<View>>{selectedView_, separator, containerView_}) addSubview(view);
  around_ = {selectedView_, separator};

  auto button = [&](QRectF frame, const char* name,
                    std::function<void(QuilloraLayerButton&)> QuilloraLayerButton::*handler) {
    auto made = make<DrawingPimmButton>(frame);
    made->on(Control::UpInside, this, name, [this, handler] {
      if (this->*handler) (this->*handler)(*this);
    });
    addSubview(made);
    around_ << made;
    return made;
  };
  blendModeButton_ = button({116, 21, 40, 44}, "blendMode", &QuilloraLayerButton::blendModeHandler);
  hiddenButton_ = button({156, 21, 40, 44}, "hidden", &QuilloraLayerButton::hiddenHandler);
  alphaLockButton_ = button({196, 21, 40, 44}, "alphaLock", &QuilloraLayerButton::alphaLockHandler);
  settingsButton_ = button({250, 18, 50, 50}, "settings", &QuilloraLayerButton::settingsHandler);
  settingsButton_->setImage(imageNamed("tip.settings.off"));
}

void QuilloraLayerButton::setCurrent(bool current) {
  selectedViewAlpha_ = current ? 1 : 0;
  if (!highlightHolders_) selectedView_->setAlpha(selectedViewAlpha_);
}

void QuilloraLayerButton::show(int blendMode, bool hidden, bool alphaLocked, double opacityPercent) {
  blendModeButton_->setImage(layerBlendImage(blendMode));
  blendModeButton_->imageView().setAlpha(blendMode == 0 ? kQuiet : 1);
  hiddenButton_->setImage(imageNamed(hidden ? "Hidden" : "Visible"));
  hiddenButton_->imageView().setAlpha(hidden ? kQuiet : 1);
  alphaLockButton_->setImage(imageNamed(alphaLocked ? "bt.lock.transparence.on" : "bt.lock.transparence.off"));
  alphaLockButton_->imageView().setAlpha(alphaLocked ? 1 : kQuiet);
  setOpacity(hidden, opacityPercent / 100);
}

void QuilloraLayerButton::setOpacity(bool hidden, double opacity) {
  imageView_->setAlpha(hidden ? 0.35 : 0.2 + 0.8 * opacity);  // what is there can always be made out
}

void QuilloraLayerButton::holdHighlight() {
  ++highlightHolders_;
  selectedView_->setAlpha(1);
}

void QuilloraLayerButton::dropHighlight() {
  if (highlightHolders_ && --highlightHolders_ == 0) selectedView_->setAlpha(selectedViewAlpha_);
}

void QuilloraLayerButton::fadeAround(double alpha) {
  for (auto& view : around_)
    if (view != selectedView_) view->setAlpha(alpha);
}

void QuilloraLayerButton::selected() {
  holdHighlight();
  const double full = std::min(width() / containerView_->width(), height() / containerView_->height());
  containerView_->setShadow({QColor(0, 0, 0, 0), 5, {0, 10}});
  animate({.seconds = 0.5}, [&] { containerView_->setShadow({QColor(0, 0, 0, 26), 5, {0, 10}}); });
  animate({.seconds = 0.125}, [&] { containerView_->setTransform(QTransform::fromScale(0.9, 0.9)); });
  animate({.seconds = 0.125, .delay = 0.125}, [&] { containerView_->setTransform(QTransform::fromScale(full, full)); });
  animate({}, [&] {
    fadeAround(0);
    selectedView_->setAlpha(0);
  });
}

void QuilloraLayerButton::unselected() {
  animate({.seconds = 0.5}, [&] { containerView_->setShadow({}); });
  animate({}, [&] {
    containerView_->setTransform({});
    dropHighlight();
    fadeAround(1);
  });
}

// The dragged layer may hide the picture, so the whole row tells.
void QuilloraLayerButton::merged() {
  if (std::exchange(merged_, true)) return;
  containerView_->setBorderColor(colorNamed("accent"));
  animate({.seconds = 0.1, .touches = true}, [this] { holdHighlight(); });
}
void QuilloraLayerButton::unmerged() {
  if (!std::exchange(merged_, false)) return;
  containerView_->setBorderColor(colorNamed("line"));
  animate({.seconds = 0.1, .touches = true}, [this] { dropHighlight(); });
}

void QuilloraLayerButton::touchesBegan(const Touches& touches, const TouchEvent& event) {
  holdHighlight();
  Control::touchesBegan(touches, event);
}
void QuilloraLayerButton::touchesMoved(const Touches& touches, const TouchEvent& event) {
  selectedView_->setAlpha(pointInside(touches.first()->locationInView(this)) ? 1 : selectedViewAlpha_);
  Control::touchesMoved(touches, event);
}
void QuilloraLayerButton::touchesEnded(const Touches& touches, const TouchEvent& event) {
  dropHighlight();
  Control::touchesEnded(touches, event);
}
void QuilloraLayerButton::touchesCancelled(const Touches& touches, const TouchEvent& event) {
  dropHighlight();
  Control::touchesCancelled(touches, event);
}
