#pragma once
// The list from which a floating text gets another font. It lies over the whole screen, and a touch beside the list
// closes it.

#include "ui/tools/decals/font_button.h"

class QuilloraFontsSelectorView : public View {
 public:
  static constexpr const char* kSelectedFont = "QuilloraEngineFontsSelectedFont";  // in the defaults
  struct Actions {
    std::function<void(const QString& fontName)> selectFont;
    std::function<void()> close;
  };
  QuilloraFontsSelectorView(QRectF frame, Actions actions);

  QList<Weak<View>> staysInReach;  // controls below it that its empty area doesn't cover
  View* hitTest(QPointF point) override;
  bool wheelMoved(const Wheel&) override { return true; }  // at its end it would move the text below

 protected:
  void touchesBegan(const Touches& touches, const TouchEvent&) override;

 private:
  Actions actions_;
};
