#include "ui/common/widgets/small_views.h"

#include <QScopedValueRollback>

#include "services/app.h"

void QuilloraLabel::setInsets(QMarginsF insets) {
  insets_ = insets;
  setNeedsDisplay();
}

void QuilloraLabel::drawRect(QPainter& painter) { drawText(painter, text(), look(), bounds().marginsRemoved(insets_)); }

QSizeF QuilloraLabel::sizeThatFits(QSizeF limit) const {
  return Label::sizeThatFits(limit.shrunkBy(insets_)).grownBy(insets_);
}

View* QuilloraUIView::hitTest(QPointF point) {
  if (isAsking_) return nullptr;
  View* hit = View::hitTest(point);
  if (hit != this) return hit;
  const QScopedValueRollback asking(isAsking_, true);
  return superview() ? superview()->hitTest(convertPointToView(point, superview())) : nullptr;
}

void UIStackViewWithLayout::layoutSubviews() {
  StackView::layoutSubviews();
  parent->updateUnderlinePosition();
}

QuilloraMaskedVisualEffectView::QuilloraMaskedVisualEffectView(QRectF frame)
    : View(frame), contentView_(make<View>(bounds())) {
  setBackgroundColor(app().bundle.color("tracing"));
  addSubview(contentView_);
}

void QuilloraMaskedVisualEffectView::layoutSubviews() {
  contentView_->setFrame(bounds());
  contentView_->layoutIfNeeded();
  const Image covered = drawImage(bounds().size(), app().device.scale, [&](QPainter& painter) {
    for (const Ref<View>& subview : contentView_->subviews()) painter.fillRect(subview->frame(), Qt::white);
  });
  setMask(covered, bounds());
}
