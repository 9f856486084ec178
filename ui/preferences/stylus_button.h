#pragma once

#include "ui/common/look.h"

// Its title is underlined: it leads to a choice, or to a page.
class QuilloraInfoStylusButton : public DrawingPimmButton {
 public:
  explicit QuilloraInfoStylusButton(QRectF frame, Qt::Alignment alignment) : DrawingPimmButton(frame) {
    contentAlignment = alignment;
    setTitleColor(colorNamed("ink"));
  }
  void setTitle(const QString& title) {
    StyledText underlined(title);
    underlined.runs.first().underline = true;
    DrawingPimmButton::setTitle(underlined);
  }
};
