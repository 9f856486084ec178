#pragma once
#include "kit/controls/fields.h"

// Wants to be as wide as its text.
class QuilloraResizableTextField : public TextField {
 public:
  using TextField::TextField;
  QSizeF sizeThatFits(QSizeF limit) const override {
    constexpr double kMargins = 40;  // with room for the caret
    return {std::min(std::ceil(measure(text(), {}).width()) + kMargins, limit.width()), height()};
  }
};
