#include "ui/drawing/sticker_bar.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/common/look.h"

namespace {
constexpr double kMargin = 16, kIcon = 24, kCancel = 84, kOk = 64;
}

StickerBar::StickerBar(QRectF frame, std::function<void()> cancel, std::function<void()> layDown) : View(frame) {
  dressPanel(*this);
  setAlpha(0);
  setUserInteractionEnabled(false);

  auto icon = make<ImageView>(QRectF(kMargin, (height() - kIcon) / 2, kIcon, kIcon));
  icon->setImage(imageNamed("bt.layer.transform"));
  const double text = icon->frame().right() + 12, buttons = width() - kCancel - kOk;
  auto move = make<Label>(QRectF(text, 6, buttons - text, 20));
  move->setText(tr("Drag to move"));
  auto scale = makeCaption(tr("Scale and turn with two fingers or Ctrl + mouse"), {text, 26, buttons - text, 17});

  auto cancelButton = makeTextButton(tr("Cancel"), {buttons, 0, kCancel, height()}, Qt::AlignHCenter);
  cancelButton->on(Control::UpInside, this, "cancel", std::move(cancel));
  auto okButton = makeTextButton(tr("OK"), {buttons + kCancel, 0, kOk, height()}, Qt::AlignHCenter, true);
  okButton->on(Control::UpInside, this, "ok", std::move(layDown));
  for (const Ref<View>& part :
       QList<Ref<View>>{icon, move, scale, makeHairline({buttons, 10, 1, height() - 20}), cancelButton, okButton})
    addSubview(part);
}

void StickerBar::setShown(bool shown) {
  setUserInteractionEnabled(shown);
  animate({.seconds = 0.2, .touches = true}, [&] { setAlpha(shown ? 1 : 0); });
}
