#include "ui/canvas/stickers/sticker_buttons.h"

#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/stickers/sticker_geometry.h"
#include "ui/common/button.h"

namespace {
constexpr double kGap = 5, kFade = 0.2, kStay = 1.2;
}

StickerButtons::StickerButtons(View& sticker, std::function<void()> remove, std::function<void()> glue)
    : sticker_(sticker) {
  add("BT.sticker.delete", "sticker.delete", std::move(remove));
  if (glue) add("BT.sticker.GLUE", "sticker.glue", std::move(glue));
  hideButtonsSoon();
}

StickerButtons::~StickerButtons() {
  for (auto& button : buttons_) button->removeFromSuperview();
}

void StickerButtons::add(const QString& picture, const QString& name, std::function<void()> action) {
  const Image pressed = imageNamed(picture + ".ON.png");
  auto button = make<DrawingPimmButton>(
      QRectF(QPointF(0, double(buttons_.size()) * (pressed.size().height() + kGap)), pressed.size()));
  button->setName(name);
  button->setImage(imageNamed(picture + ".OFF.png"));
  button->setImage(pressed, Control::Highlighted);
  button->on(Control::UpInside, this, "act", std::move(action));
  sticker_.addSubview(button);
  buttons_ << button;
}

void StickerButtons::setButtons() {
  if (!sticker_.superview()) return;
  QPointF center =
      clampedButtonCenter(sticker_.frame().topLeft() + buttons_.first()->bounds().center(), app().device.isPhone());
  for (auto& button : buttons_) {
    button->setTransform(sticker_.transform().inverted());
    button->setCenter(sticker_.convertPointFromView(center, sticker_.superview()));
    center.ry() += button->height() + kGap;
  }
}

void StickerButtons::fadeTo(double alpha, bool animated) {
  const auto apply = [&] {
    for (auto& button : buttons_) button->setAlpha(alpha);
  };
  if (!animated) return apply();
  animate({.seconds = kFade, .touches = true}, apply);
}

void StickerButtons::showButtonsWithAnimation(bool animated) {
  loop().cancel(this, "hide");
  visible_ = true;
  fadeTo(1, animated);
}

void StickerButtons::hideButtonsWithAnimation(bool animated) {
  if (std::exchange(visible_, false) || !animated) fadeTo(0, animated);
}

void StickerButtons::hideButtonsSoon() {
  loop().after(kStay, this, "hide", [this] { hideButtonsWithAnimation(true); });
}

Button* StickerButtons::buttonAt(QPointF inSticker) const {
  for (auto& button : buttons_)
    if (visible_ && button->pointInside(button->convertPointFromView(inSticker, &sticker_))) return button.get();
  return nullptr;
}
