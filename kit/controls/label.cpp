#include "kit/controls/control.h"

#include "services/app.h"

Label::Label(QRectF frame) : View(frame) { setUserInteractionEnabled(false); }

void Label::setText(const StyledText& text) {
  text_ = text;
  setNeedsDisplay();
}

void Label::setLook(const TextLook& look) {
  look_ = look;
  setNeedsDisplay();
}

void Label::setFont(const QFont& font) {
  look_.font = font;
  setNeedsDisplay();
}

void Label::setTextColor(const QColor& color) {
  if (look_.color == color) return;
  look_.color = color;
  setNeedsDisplay();
}

void Label::setAlignment(Qt::Alignment alignment) {
  look_.alignment = alignment & Qt::AlignVertical_Mask ? alignment : alignment | Qt::AlignVCenter;
  setNeedsDisplay();
}

void Label::setNumberOfLines(int lines) {
  look_.lines = lines;
  setNeedsDisplay();
}

void Label::drawRect(QPainter& painter) { drawText(painter, text_, look_, bounds()); }

// What it drew before it was away may be in another language.
void Label::didMoveToWindow() {
  if (!app().bundle.hasOldTexts()) return;
  setNeedsDisplay();
  if (superview()) superview()->setNeedsLayout();
}

QSizeF Label::sizeThatFits(QSizeF limit) const { return measure(text_, look_, limit); }
