#include <algorithm>

#include "kit/controls/widgets.h"

StackView::StackView(Axis axis, double spacing, QRectF frame) : View(frame), axis_(axis), spacing_(spacing) {}

QList<Ref<View>> StackView::visible() const {
  QList<Ref<View>> views;
  std::copy_if(subviews().begin(), subviews().end(), std::back_inserter(views),
               [](auto& view) { return !view->hidden(); });
  return views;
}

// Everything is computed as if it lay side by side and turned at the end.
void StackView::layoutSubviews() {
  const QSizeF room = turned(bounds().size());
  double x = 0;
  for (auto& view : visible()) {
    const QSizeF size = turned(view->sizeThatFits(bounds().size()));
    const double height = std::min(room.height(), size.height()), y = (room.height() - height) / 2;
    const QPointF corner = axis_ == Horizontal ? QPointF(x, y) : QPointF(y, x);
    view->setFrame({bounds().topLeft() + corner, turned({size.width(), height})});
    x += size.width() + spacing_;
  }
}

QSizeF StackView::sizeThatFits(QSizeF limit) const {
  double along = 0, across = 0;
  for (auto& view : visible()) {
    const QSizeF size = turned(view->sizeThatFits(limit));
    along += (along > 0 ? spacing_ : 0) + size.width();
    across = std::max(across, size.height());
  }
  return turned({along, across});
}
