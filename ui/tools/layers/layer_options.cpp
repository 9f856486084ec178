#include "ui/tools/layers/layer_options.h"

#include "services/app.h"
#include "ui/canvas/layer_mirror.h"
#include "ui/common/look.h"

namespace {
constexpr double kDialogHeight = 372;
constexpr QRectF kThumbnail(16, 12, 53, 40);
}  // namespace

// An icon with its name below.
class QuilloraLayerOptionsView::BlendButton : public Control {
 public:
  BlendButton(QRectF frame, const QString& title, LayerBlend blend)
      : Control(frame), title_(title), icon_(imageNamed(blendIcon(blend))) {}
  void drawRect(QPainter& painter) override {
    const QColor ink = colorNamed(selected() || highlighted() ? "accent" : "ink");
    icon_.tinted(ink).draw(painter, QRectF(width() / 2 - 12, 8, 24, 24));
    drawText(painter, title_,
             {.font = systemFont(13, selected() ? 500 : 400), .color = ink, .alignment = Qt::AlignCenter},
             QRectF(0, 33, width(), 17));
  }

 private:
  QString title_;
  Image icon_;
};

Ref<QuilloraLayerOptionsView> QuilloraLayerOptionsView::layerOptionsView(QSizeF panel) {
  auto sheet = make<QuilloraLayerOptionsView>(QRectF({}, panel.expandedTo({0, kDialogHeight})));
  const double scale = panel.height() / kDialogHeight;
  if (scale < 1) sheet->setTransform(QTransform::fromScale(scale, scale));
  return sheet;
}

// --- Building ----------------------------------------------------------------------------------------------------

QuilloraLayerOptionsView::QuilloraLayerOptionsView(QRectF frame) : View(frame) {
  auto tracingPaper = make<Control>(bounds());
  tracingPaper->setBackgroundColor(colorNamed("tracing"));
  tracingPaper->setCornerRadius(10);
  tracingPaper->on(Control::UpInside, this, "close", [this] { report(closeHandler); });
  addSubview(tracingPaper);

  dialogView_ = make<View>(QRectF(0, height() - kDialogHeight, width(), kDialogHeight));
  dressPanel(*dialogView_);
  dialogView_->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  addSubview(dialogView_);
  addHeading();
  addBlendModes();
  addOpacity();
  addActions();
}

void QuilloraLayerOptionsView::addHeading() {
  thumbnail_ = make<ImageView>(kThumbnail);
  thumbnail_->setContentMode(Fill::AspectFit);
  dressPicture(*thumbnail_, 5);
  dialogView_->addSubview(thumbnail_);
  dialogView_->addSubview(makeTitle(tr("Layer options"), {82, 0, 168, 64}));
  auto close = makeIconButton("ql20.close", {250, 7, 50, 50});
  close->setName("Close");
  addControl(close, closeHandler);
}

void QuilloraLayerOptionsView::addBlendModes() {
  auto well = make<View>(QRectF(16, 72, 268, 64));
  well->setBackgroundColor(colorNamed("well"));
  well->setCornerRadius(8);
  dialogView_->addSubview(well);
  selectedBlendModeView_ = make<View>();
  selectedBlendModeView_->setBackgroundColor(colorNamed("panel"));
  selectedBlendModeView_->setCornerRadius(6);
  selectedBlendModeView_->setShadow({QColor(0, 0, 0, 26), 3, {}});
  dialogView_->addSubview(selectedBlendModeView_);

  const auto add = [&](LayerBlend blend, const QString& title, Handler& handler) {
    auto button = make<BlendButton>(QRectF(19 + 89 * int(blend), 75, 84, 58), title, blend);
    addControl(button, handler);
    return button;
  };
  normalButton_ = add(LayerBlend::Normal, tr("Normal"), normalHandler);
  multiplyButton_ = add(LayerBlend::Multiply, tr("Multiply"), multiplyHandler);
  screenButton_ = add(LayerBlend::Screen, tr("Screen"), screenHandler);
}

void QuilloraLayerOptionsView::addOpacity() {
  dialogView_->addSubview(makeCaption(tr("Opacity"), {16, 148, 160, 24}));
  opacityLabel_ = make<Label>(QRectF(184, 148, 100, 24));
  opacityLabel_->setFont(systemFont(13, 500));
  opacityLabel_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  dialogView_->addSubview(opacityLabel_);

  using Self = QuilloraLayerOptionsView;
  opacitySlider_ = make<Slider>(QRectF(16, 166, 268, 40));
  opacitySlider_->on(Control::Down, this, "start", &Self::startOpacityEditing);
  opacitySlider_->on(Control::ValueChanged, this, "opacity", [this] { report(opacityHandler); });
  opacitySlider_->on(Control::UpInside | Control::UpOutside | Control::Cancel, this, "end", &Self::notifyOpacity);
  dialogView_->addSubview(opacitySlider_);
}

void QuilloraLayerOptionsView::addActions() {
  dialogView_->addSubview(makeHairline({0, 212, width(), 1}));
  int place = 0;  // two in a row
  const auto add = [&](const QString& title, const QString& icon, Handler& handler) {
    auto button = makeTextButton(title, QRectF(16 + 142 * (place % 2), 217 + 48 * (place / 2), 138, 48), Qt::AlignLeft);
    button->setImage(imageNamed(icon));
    addControl(button, handler);
    ++place;
    return button;
  };
  hideButton_ = add(tr("Hide"), hiddenIcon(false), hideHandler);
  alphaLockButton_ = add(tr("Lock Alpha"), alphaLockIcon(false), alphaLockHandler);
  add(tr("Duplicate"), "bt.layer.duplicate", duplicateHandler);
  transformButton_ = add(tr("Transform"), "bt.layer.transform", transformHandler);
  add(tr("Flip"), "bt.layer.flip", flipHandler);
  deleteButton_ = add(tr("Delete"), "bt.layer.delete", deleteHandler);
}

void QuilloraLayerOptionsView::addControl(const Ref<Control>& control, Handler& handler) {
  control->on(Control::UpInside, this, "report", [this, &handler] { report(handler); });
  dialogView_->addSubview(control);
}

void QuilloraLayerOptionsView::report(const Handler& handler) {
  if (handler) handler(*this);
}

// --- Showing -----------------------------------------------------------------------------------------------------

void QuilloraLayerOptionsView::show(const LayerSettings& layer) {
  showBlend(layerBlendOfMode(layer.blendMode));
  hideButton_->setTitle(tr(layer.hidden ? "Show" : "Hide"));
  hideButton_->setImage(imageNamed(hiddenIcon(layer.hidden)));
  alphaLockButton_->setTitle(tr(layer.alphaLocked ? "Unlock Alpha" : "Lock Alpha"));
  alphaLockButton_->setImage(imageNamed(alphaLockIcon(layer.alphaLocked)));
  if (editingOpacity_) return;  // the finger knows better
  opacitySlider_->setValue(layer.opacity / 100);
  opacityLabel_->setText(percentText(opacity()));
}

void QuilloraLayerOptionsView::showBlend(LayerBlend blend) {
  const std::array buttons{normalButton_, multiplyButton_, screenButton_};
  const Ref<Control>& chosen = buttons[size_t(blend)];
  if (chosen->selected()) return;
  for (auto& button : buttons) button->setSelected(button == chosen);
  const auto mark = [&] { selectedBlendModeView_->setFrame(chosen->frame()); };
  if (window())
    animate({.seconds = 0.2, .touches = true}, mark);
  else
    mark();
}

void QuilloraLayerOptionsView::setThumbnail(const Image& image, QSizeF shape, const QColor& paper) {
  thumbnail_->setFrame(fitted(shape, kThumbnail, Fill::AspectFit));
  thumbnail_->setImage(image);
  thumbnail_->setBackgroundColor(groundOfPicture(image.pixels, paper));
}

void QuilloraLayerOptionsView::setDeletable(bool deletable) { deleteButton_->setEnabled(deletable); }

void QuilloraLayerOptionsView::setTransformable(bool transformable) { transformButton_->setEnabled(transformable); }

void QuilloraLayerOptionsView::startOpacityEditing() {
  editingOpacity_ = true;
  animate(kOpacityFade, [this] { setAlpha(0); });
}

void QuilloraLayerOptionsView::notifyOpacity() {
  editingOpacity_ = false;
  report(notifyOpacityHandler);
  animate(kOpacityFade, [this] { setAlpha(1); });
}
