#include "ui/tools/layer_options.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/common/look.h"

constexpr double kDesignHeight = 616, kCardHeight = 372;

// One of the three ways in which a layer lies on those below.
class QuilloraLayerOptionsView::Mode : public Control {
 public:
  Mode(QRectF frame, const QString& title, const QString& icon)
      : Control(frame), title_(title), icon_(imageNamed(icon)) {}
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

Ref<QuilloraLayerOptionsView> QuilloraLayerOptionsView::layerOptionsView() {
  auto sheet = make<QuilloraLayerOptionsView>(QRectF(0, 0, 300, kDesignHeight));
  const double room = app().device.screen.height();
  if (room < kDesignHeight) sheet->setTransform(QTransform::fromScale(room / kDesignHeight, room / kDesignHeight));
  return sheet;
}

QuilloraLayerOptionsView::QuilloraLayerOptionsView(QRectF frame) : View(frame) {
  setBackgroundColor(colorNamed("tracing"));
  setCornerRadius(10);
  dialogView_ = make<View>(QRectF(0, height() - kCardHeight, width(), kCardHeight));
  dressPanel(*dialogView_);
  dialogView_->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  addSubview(dialogView_);

  thumbnail_ = make<ImageView>(QRectF(16, 12, 53, 40));
  thumbnail_->setContentMode(Fill::AspectFit);
  dressPicture(*thumbnail_, 5);
  auto close = makeIconButton("ql20.close", {250, 7, 50, 50});
  close->on(Control::UpInside, this, "close", [this] {
    if (closeHandler) closeHandler(*this);
  });

  auto well = make<View>(QRectF(16, 72, 268, 64));
  well->setBackgroundColor(colorNamed("well"));
  well->setCornerRadius(8);
  selectedBlendModeView_ = make<View>(QRectF(19, 75, 83, 58));
  selectedBlendModeView_->setBackgroundColor(colorNamed("panel"));
  selectedBlendModeView_->setCornerRadius(6);
  selectedBlendModeView_->setShadow({QColor(0, 0, 0, 26), 3, {}});
  for (const Ref<View>& view : QList<Ref<View>>{thumbnail_, makeTitle(tr("Layer options"), {82, 0, 150, 64}), close,
                                                well, selectedBlendModeView_})
    dialogView_->addSubview(view);
  const struct {
    const char *title, *icon;
    Handler QuilloraLayerOptionsView::*handler;
  } modes[] = {{"Normal", "ql20.blending.normal.32", &QuilloraLayerOptionsView::normalHandler},
               {"Multiply", "ql20.blending.darken.32", &QuilloraLayerOptionsView::multiplyHandler},
               {"Screen", "bt.layer.screen", &QuilloraLayerOptionsView::screenHandler}};
  for (int i = 0; i < 3; ++i) {
    modes_[i] = make<Mode>(QRectF(19 + 89.33 * i, 75, 83.3, 58), tr(modes[i].title), modes[i].icon);
    modes_[i]->on(Control::UpInside, this, modes[i].title, [this, handler = modes[i].handler] {
      if (this->*handler) (this->*handler)(*this);
    });
    dialogView_->addSubview(modes_[i]);
  }

  opacityLabel_ = make<Label>(QRectF(184, 148, 100, 24));
  opacityLabel_->setFont(systemFont(13, 500));
  opacityLabel_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
  slider_ = make<HorizontalLinearSlider>(QRectF(16, 166, 268, 40));
  slider_->delegate = this;
  slider_->on(Control::ValueChanged, this, "opacity", [this] {
    setOpacity(slider_->value());
    if (opacityHandler) opacityHandler(*this);
  });
  for (const Ref<View>& view : QList<Ref<View>>{makeCaption(tr("Opacity"), {16, 148, 160, 24}), slider_, opacityLabel_,
                                                makeHairline({0, 212, width(), 1})})
    dialogView_->addSubview(view);

  using Self = QuilloraLayerOptionsView;
  hideButton_ = action({16, 217}, "Hide", "Visible", &Self::hideHandler);
  alphaLockButton_ = action({158, 217}, "Lock Alpha", "bt.lock.transparence.off", &Self::alphaLockHandler);
  action({16, 265}, "Duplicate", "bt.layer.duplicate", &Self::duplicateHandler);
  action({158, 265}, "Transform", "bt.layer.transform", &Self::transformHandler);
  action({16, 313}, "Flip", "bt.layer.flip", &Self::flipHandler);
  deleteButton_ = action({158, 313}, "Delete", "bt.layer.delete", &Self::deleteHandler);
}

Ref<DrawingPimmButton> QuilloraLayerOptionsView::action(QPointF place, const QString& title, const QString& icon,
                                                        Handler QuilloraLayerOptionsView::*handler) {
  auto button = makeTextButton(tr(title), {place, QSizeF(134, 48)}, Qt::AlignLeft);
  button->setImage(imageNamed(icon));
  button->on(Control::UpInside, this, "action", [this, handler] {
    if (this->*handler) (this->*handler)(*this);
  });
  dialogView_->addSubview(button);
  return button;
}

void QuilloraLayerOptionsView::showBlendMode(int mode) {
  const int place = mode == 1 || mode == 5 ? 1 : mode == 2 ? 2 : 0;
  for (int i = 0; i < 3; ++i) modes_[i]->setSelected(i == place);
  if (selectedBlendModeView_->frame() == modes_[place]->frame()) return;
  auto mark = [&] { selectedBlendModeView_->setFrame(modes_[place]->frame()); };
  window() ? animate({.seconds = 0.2, .touches = true}, mark) : mark();
}

void QuilloraLayerOptionsView::showHidden(bool hidden) {
  hideButton_->setTitle(tr(hidden ? "Show" : "Hide"));
  hideButton_->setImage(imageNamed(hidden ? "Hidden" : "Visible"));
}

void QuilloraLayerOptionsView::showAlphaLocked(bool locked) {
  alphaLockButton_->setTitle(tr(locked ? "Unlock Alpha" : "Lock Alpha"));
  alphaLockButton_->setImage(imageNamed(locked ? "bt.lock.transparence.on" : "bt.lock.transparence.off"));
}

void QuilloraLayerOptionsView::setDeletable(bool deletable) { deleteButton_->setEnabled(deletable); }

void QuilloraLayerOptionsView::setOpacity(double opacity) {
  slider_->setValue(opacity);
  opacityLabel_->setText(percentText(opacity));
}

void QuilloraLayerOptionsView::horizontalLinearSliderDidStartUpdating(HorizontalLinearSlider&) {
  animate({.seconds = 0.1, .touches = true}, [this] { setAlpha(0); });
}

void QuilloraLayerOptionsView::horizontalLinearSliderDidEndUpdating(HorizontalLinearSlider&) {
  if (notifyOpacityHandler) notifyOpacityHandler(*this);
  animate({.seconds = 0.1, .touches = true}, [this] { setAlpha(1); });
}
