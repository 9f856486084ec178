#pragma once
// The buttons beside a sticker view: one deletes it, and a second one may glue it down. They stay upright and within
// reach, and leave by themselves.

#include "kit/controls/control.h"

class StickerButtons : public Object {
 public:
  StickerButtons(View& sticker, std::function<void()> remove, std::function<void()> glue);  // `glue` may be none
  ~StickerButtons() override;

  void setButtons();  // after every move
  void showButtonsWithAnimation(bool animated);
  void hideButtonsWithAnimation(bool animated);
  void hideButtonsSoon();
  Button* buttonAt(QPointF inSticker) const;

 private:
  void add(const QString& picture, const QString& name, std::function<void()> action);
  void fadeTo(double alpha, bool animated);

  View& sticker_;
  QList<Ref<Button>> buttons_;
  bool visible_ = true;
};
