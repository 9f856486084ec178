#include <algorithm>

#include "kit/controls/widgets.h"

StackView::StackView(Axis axis, double spacing, QRectF frame) : View(frame), axis_(axis), spacing_(spacing) {}

void StackView::setAxis(Axis axis) {
  axis_ = axis;
  setNeedsLayout();
}
void StackView::setSpacing(double spacing) {
  spacing_ = spacing;
  setNeedsLayout();
}
void StackView::setSpread(Spread spread) {
  spread_ = spread;
  setNeedsLayout();
}
void StackView::setAcross(Across across) {
  across_ = across;
  setNeedsLayout();
}

QList<Ref<View>> StackView::visible() const {
  QList<Ref<View>> views;
  std::copy_if(subviews().begin(), subviews().end(), std::back_inserter(views),
               [](auto& view) { return !view->hidden(); });
  return views;
}

// Everything is computed as if it lay side by side and turned at the end.
void StackView::layoutSubviews() {
  const auto views = visible();
  if (views.isEmpty()) return;
  auto turned = [this](QSizeF size) { return axis_ == Horizontal ? size : size.transposed(); };
  const QSizeF room = turned(bounds().size());
  QList<QSizeF> sizes;
  double total = 0;
  for (auto& view : views) total += sizes.emplaceBack(turned(view->sizeThatFits(bounds().size()))).width();
  const double gaps = double(views.size() - 1);
  const double gap = spread_ == EqualGaps && gaps > 0 ? std::max(0., room.width() - total) / gaps : spacing_;
  const double equal = std::max(0., room.width() - gap * gaps) / double(views.size());

  double x = 0;
  for (int i = 0; i < views.size(); ++i) {
    const double width = spread_ == EqualSizes ? equal : sizes[i].width();
    const double height = across_ == Stretched ? room.height() : std::min(room.height(), sizes[i].height());
    const double free = room.height() - height, y = across_ == Middle ? free / 2 : across_ == End ? free : 0;
    const QRectF frame = axis_ == Horizontal ? QRectF(x, y, width, height) : QRectF(y, x, height, width);
    views[i]->setFrame(frame.translated(bounds().topLeft()));
    x += width + gap;
  }
}

QSizeF StackView::sizeThatFits(QSizeF limit) const {
  double along = 0, across = 0;
  for (auto& view : visible()) {
    const QSizeF size = view->sizeThatFits(limit);
    along += (along > 0 ? spacing_ : 0) + (axis_ == Horizontal ? size.width() : size.height());
    across = std::max(across, axis_ == Horizontal ? size.height() : size.width());
  }
  return axis_ == Horizontal ? QSizeF(along, across) : QSizeF(across, along);
}
