#include "ui/tools/layers/layer_button.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/layer_mirror.h"
#include "ui/common/look.h"
#include "ui/tools/layers/layer_look.h"

namespace {
constexpr double kInset = 14;
constexpr double kQuiet = 0.45;                           // an icon whose setting is switched off
constexpr double kHiddenPicture = 0.35, kFaintest = 0.2;  // what is on a layer can always be made out

constexpr Motion kShadowFade{.seconds = 0.5, .touches = true};
Shadow liftShadow(float opacity) { return {QColor::fromRgbF(0, 0, 0, opacity), 5, {0, 10}}; }

void addShadowToView(View& view) {
  view.setShadow(liftShadow(0));
  animate(kShadowFade, [&] { view.setShadow(liftShadow(0.1f)); });
}

void removeShadowFromView(View& view) {
  animate(kShadowFade, [&] { view.setShadow(liftShadow(0)); });
}

void showIcon(DrawingPimmButton& button, const QString& icon, bool on) {
  button.setImage(imageNamed(icon));
  button.setAlpha(on ? 1 : kQuiet);  // its picture gets its own with each touch
}
}  // namespace

QuilloraLayerButton::QuilloraLayerButton() : Control(QRectF({}, kSize)) {
  multipleTouchEnabled = false;

  selectedView_ = make<View>(bounds());
  selectedView_->setBackgroundColor(colorNamed("blush"));
  selectedView_->setUserInteractionEnabled(false);
  selectedView_->setAlpha(0);
  auto edge = make<View>(QRectF(0, 0, 3, kSize.height()));
  edge->setBackgroundColor(colorNamed("accent"));
  selectedView_->addSubview(edge);
  addSubview(selectedView_);

  separatorView_ = makeHairline({kInset, kSize.height() - 1, kSize.width() - kInset, 1});
  addSubview(separatorView_);

  containerView_ = make<View>(QRectF({kInset, 8}, kThumbnail));
  dressPicture(*containerView_, 5);
  containerView_->setUserInteractionEnabled(false);
  imageView_ = make<ImageView>(containerView_->bounds());
  imageView_->setContentMode(Fill::AspectFit);
  imageView_->setTintColor(colorNamed("accent"));
  containerView_->addSubview(imageView_);
  addSubview(containerView_);

  blendModeButton_ = addButton("layer.blending", {112, 21, 44, 44}, blendModeHandler);
  hiddenButton_ = addButton("layer.visible", {156, 21, 44, 44}, hiddenHandler);
  alphaLockButton_ = addButton("layer.lock", {200, 21, 44, 44}, alphaLockHandler);
  settingsButton_ = addButton("layer.options", {250, 18, 50, 50}, settingsHandler);
  settingsButton_->setImage(imageNamed("tip.settings.off"));

  auto mergeHint = makeTextButton(tr("Merge"), {140, 0, 150, kSize.height()}, Qt::AlignLeft);
  mergeHint->setImage(imageNamed("bt.layer.merge"));
  mergeHint_ = mergeHint;
  mergeHint_->setAlpha(0);
  addSubview(mergeHint_);
}

// An upright drawing stands upright here, too, below the panel's title.
void QuilloraLayerButton::setPaper(QSizeF shape, const QColor& color) {
  const QSizeF size = fitted(shape, QRectF({}, kThumbnail), Fill::AspectFit).size();
  containerView_->setBounds({{}, size});
  containerView_->setCenter({kInset + size.width() / 2, kSize.height() / 2});
  imageView_->setFrame(containerView_->bounds());
  if (std::exchange(paper_, color) != color) showGround();
}

void QuilloraLayerButton::setImage(const Image& image) {
  imageView_->setImage(image);
  showGround();
}

void QuilloraLayerButton::showGround() { containerView_->setBackgroundColor(groundOfPicture(image().pixels, paper_)); }

Ref<DrawingPimmButton> QuilloraLayerButton::addButton(const char* name, QRectF frame, Handler& handler) {
  auto button = make<DrawingPimmButton>(frame);
  button->setName(name);
  button->on(Control::UpInside, this, "report", [this, &handler] {
    if (handler) handler(*this);
  });
  addSubview(button);
  return button;
}

void QuilloraLayerButton::setCurrent(bool current) {
  selectedViewAlpha_ = current ? 1 : 0;
  if (selectedViewAlphaGetCount_ == 0) selectedView_->setAlpha(selectedViewAlpha_);
}

void QuilloraLayerButton::show(const LayerSettings& layer) {
  separatorView_->setHidden(tag() == 0);  // the list ends there, with a line of its own
  const LayerBlend blend = layerBlendOfMode(layer.blendMode);
  showIcon(*blendModeButton_, blendIcon(blend), blend != LayerBlend::Normal);
  showIcon(*hiddenButton_, hiddenIcon(layer.hidden), !layer.hidden);
  showIcon(*alphaLockButton_, alphaLockIcon(layer.alphaLocked), layer.alphaLocked);
  const double shown = std::lerp(kFaintest, 1.0, layer.opacity / 100);
  imageView_->setAlpha(layer.hidden ? std::min(shown, kHiddenPicture) : shown);
}

// --- Being dragged -----------------------------------------------------------------------------------------------

void QuilloraLayerButton::setAlphaAroundPicture(double alpha) {
  separatorView_->setAlpha(alpha);
  for (auto& button : {settingsButton_, blendModeButton_, hiddenButton_, alphaLockButton_}) button->setAlpha(alpha);
}

void QuilloraLayerButton::selected() {
  holdHighlight();
  addShadowToView(*containerView_);
  const double full = std::min(width() / containerView_->width(), height() / containerView_->height());
  animate({.seconds = 0.125}, [&] { containerView_->setTransform(QTransform::fromScale(0.9, 0.9)); });
  animate({.seconds = 0.125, .delay = 0.125}, [&] { containerView_->setTransform(QTransform::fromScale(full, full)); });
  animate({}, [&] {
    selectedView_->setAlpha(0);
    setAlphaAroundPicture(0);
  });
}

void QuilloraLayerButton::unselected() {
  removeShadowFromView(*containerView_);
  animate({.touches = true}, [&] {
    containerView_->setTransform({});
    dropHighlight();
    setAlphaAroundPicture(1);
  });
}

// The dragged layer may hide the picture and its border, so the whole row says what will happen.
void QuilloraLayerButton::setMerged(bool merged) {
  if (std::exchange(merged_, merged) == merged) return;
  containerView_->setBorderColor(merged ? imageView_->tintColor() : colorNamed("line"));
  animate({.seconds = 0.1, .touches = true}, [&] {
    if (merged)
      holdHighlight();
    else
      dropHighlight();
    setAlphaAroundPicture(merged ? 0 : 1);
    mergeHint_->setAlpha(merged ? 1 : 0);
  });
}

// --- The highlight -----------------------------------------------------------------------------------------------

void QuilloraLayerButton::holdHighlight() {
  ++selectedViewAlphaGetCount_;
  selectedView_->setAlpha(1);
}

void QuilloraLayerButton::dropHighlight() {
  if (selectedViewAlphaGetCount_ > 0 && --selectedViewAlphaGetCount_ == 0) selectedView_->setAlpha(selectedViewAlpha_);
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
