#include "kit/window/hover.h"

#include "kit/animate.h"
#include "kit/controls/control.h"
#include "kit/window/surface.h"
#include "services/app.h"

namespace {

constexpr double kRest = 0.6, kFade = 0.1, kWatch = 0.2;  // seconds
constexpr double kHeight = 26, kPadding = 10, kGap = 6;
// Points. Controls along a side stand in columns, which the tooltip must not cover: the tools have two.
constexpr double kNearSide = 60, kTwoColumns = 120;

bool stopsThePointer(const View& view) {
  return !view.name().isEmpty() || (view.backgroundColor().isValid() && view.backgroundColor().alpha() > 0) ||
         dynamic_cast<const Control*>(&view) || dynamic_cast<const TextInput*>(&view) ||
         dynamic_cast<const Surface*>(&view);
}

// Not by hitTest(), which takes it that a finger has come down: it would stop a gliding list.
View* viewUnder(View& view, QPointF point) {
  if (view.hidden() || view.alpha() < 0.01 || !view.userInteractionEnabled() || !view.pointInside(point))
    return nullptr;
  for (auto subview = view.subviews().crbegin(); subview != view.subviews().crend(); ++subview)
    if (View* found = viewUnder(**subview, view.convertPointToView(point, subview->get()))) return found;
  return stopsThePointer(view) ? &view : nullptr;
}

// A name without a text is only there to be found by: it comes back itself, where a text may read the same.
bool hasText(const QString& name) { return !name.isEmpty() && tr(name).constData() != name.constData(); }

View* namedViewAround(View* view) {
  while (view && view->name().isEmpty() && !dynamic_cast<Control*>(view)) view = view->superview();
  return view && hasText(view->name()) ? view : nullptr;
}

bool isInSight(const View* view) {
  if (!view || !view->window()) return false;
  while (view && !view->hidden()) view = view->superview();
  return !view;
}

QRectF tooltipFrame(QSizeF size, QRectF control, QRectF screen) {
  QRectF frame({}, size);
  frame.moveCenter(control.center());
  const bool inTopRow = control.top() < screen.top() + kNearSide / 2 && control.left() > screen.left() + kNearSide;
  if (!inTopRow && control.right() < screen.left() + kTwoColumns)
    frame.moveLeft(control.right() + kGap);
  else if (!inTopRow && control.left() > screen.right() - kNearSide)
    frame.moveRight(control.left() - kGap);
  else if (control.bottom() + kGap + size.height() < screen.bottom())
    frame.moveTop(control.bottom() + kGap);
  else
    frame.moveBottom(control.top() - kGap);
  frame.moveLeft(std::max(screen.left() + kGap, std::min(frame.left(), screen.right() - kGap - size.width())));
  return frame.toRect();
}

}  // namespace

Hover::Hover(Window& window) : window_(&window) {
  // It stays away until the pointer has been elsewhere: who has pressed a control knows it.
  window.inputArrived.connect(this, "tooltip", [this] { hideTooltip(); });
}

Qt::CursorShape Hover::moveTo(QPointF point) {
  View* under = window_ ? viewUnder(window_->root(), point) : nullptr;
  if (View* named = namedViewAround(under); named != named_.get()) {
    const bool wasShown = tooltip_ != nullptr;  // along a row of controls, nobody wants to wait again
    hideTooltip();
    named_ = named;
    if (named) loop().after(wasShown ? 0 : kRest, this, "show", [this] { showTooltip(); });
  }
  if (dynamic_cast<TextInput*>(under)) return Qt::IBeamCursor;
  return dynamic_cast<Surface*>(under) ? Qt::CrossCursor : Qt::ArrowCursor;
}

void Hover::end() {
  hideTooltip();
  named_ = nullptr;
}

void Hover::showTooltip() {
  if (!window_ || !isInSight(named_.get())) return;
  auto label = make<Label>();
  label->setLook({.font = systemFont(13, 500), .color = Qt::white, .alignment = Qt::AlignCenter});
  label->setText(named_->tooltip());
  label->setBackgroundColor(app().bundle.color("plaque"));
  label->setCornerRadius(5);
  const QSizeF size(measure(label->text(), label->look()).width() + 2 * kPadding, kHeight);
  label->setFrame(tooltipFrame(size, named_->convertRectToView(named_->bounds(), nullptr), window_->root().bounds()));
  label->setAlpha(0);
  window_->root().addSubview(tooltip_ = label);
  animate({.seconds = kFade}, [&] { label->setAlpha(1); });
  loop().every(kWatch, this, "watch", [this] {
    if (!isInSight(named_.get())) end();
  });
}

void Hover::hideTooltip() {
  loop().cancel(this);
  if (tooltip_) std::exchange(tooltip_, nullptr)->removeFromSuperview();
}
