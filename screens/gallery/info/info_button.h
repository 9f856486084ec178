#pragma once
// A button whose title reads first, and whose picture stands at the right end.

#include "ui/common/button.h"

class QuilloraFileManagerInfoButton : public DrawingPimmButton {
 public:
  using DrawingPimmButton::DrawingPimmButton;

  void layoutSubviews() override {
    DrawingPimmButton::layoutSubviews();
    QRectF picture = imageView().frame();
    picture.moveRight(bounds().right() - contentInsets.right());
    imageView().setFrame(picture);
    titleLabel().setFrame(titleLabel().frame().translated(-picture.width(), 0));
  }
};
