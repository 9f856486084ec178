#include "ui/common/look.h"

#include <cmath>

#include "services/app.h"

QColor colorNamed(const QString& name) { return app().bundle.color(name); }

void dressPanel(View& view, int corners) {
  view.setBackgroundColor(colorNamed("panel"));
  view.setCornerRadius(10);
  view.setMaskedCorners(corners);
  view.setBorderColor(colorNamed("line"));
  view.setBorderWidth(0.5);
  view.setShadow({QColor(0, 0, 0, 26), 3, {}});
}

void dressPicture(View& view, double cornerRadius) {
  view.setBackgroundColor(Qt::white);
  view.setCornerRadius(cornerRadius);
  view.setClipsToBounds(true);
  view.setBorderColor(colorNamed("line"));
  view.setBorderWidth(1);
}

QColor visibleOnPanel(const QColor& paint) {
  constexpr int kLightest = 215;  // of 255
  const int darkest = std::min({paint.red(), paint.green(), paint.blue()});
  return darkest > kLightest ? paint.darker(100 * darkest / kLightest) : paint;
}

QString percentText(double part) { return QString("%1%").arg(std::round(part * 100)); }

Ref<View> makeHairline(QRectF frame) {
  auto line = make<View>(frame);
  line->setBackgroundColor(colorNamed("line"));
  line->setUserInteractionEnabled(false);
  return line;
}

Ref<Label> makeCaption(const QString& text, QRectF frame) {
  auto label = make<Label>(frame);
  label->setFont(systemFont(13));
  label->setTextColor(colorNamed("quiet"));
  label->setText(text);
  return label;
}

Ref<Label> makeTitle(const QString& text, QRectF frame) {
  auto label = make<Label>(frame);
  label->setFont(systemFont(17, 600));
  label->setText(text);
  return label;
}

Ref<DrawingPimmButton> makeIconButton(const QString& icon, QRectF frame) {
  auto button = make<DrawingPimmButton>(frame);
  button->setImage(imageNamed(icon));
  return button;
}

Ref<DrawingPimmButton> makeTextButton(const QString& title, QRectF frame, Qt::Alignment alignment, bool goesOn) {
  auto button = make<DrawingPimmButton>(frame);
  button->setTitle(title);
  button->setTitleColor(colorNamed(goesOn ? "accent.text" : "ink"));
  button->titleLabel().setFont(systemFont(15, goesOn ? 600 : 400));
  button->contentAlignment = alignment;
  return button;
}

View* QuilloraPassthroughView::hitTest(QPointF point) {
  View* hit = View::hitTest(point);
  return hit == this ? nullptr : hit;
}
