#pragma once
// A row that shows a font's title in that font. The font is loaded when the row is first seen.

#include "kit/controls/control.h"
#include "ui/tools/decals/font_list.h"

class QuilloraFontButton : public Control {
 public:
  enum Style {
    InList,  // small and black
    InBox    // large, in the drawing colour
  };
  QuilloraFontButton(QRectF frame, const FontEntry& entry, Style style);

  QString fontName() const { return entry_.fontName; }
  void setColor(const QColor& color);
  void drawRect(QPainter& painter) override;

 private:
  FontEntry entry_;
  Style style_;
  QColor color_ = Qt::black;
};
