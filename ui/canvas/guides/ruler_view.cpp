#include "ui/canvas/guides/ruler_view.h"

#include "services/app.h"
#include "ui/canvas/quillora_view.h"

namespace {
constexpr double kDashStep = 0.25;                  // seconds
constexpr double kWheelTurn = 5 * M_PI / 180 / 48;  // five degrees for a notch of 48 points
}  // namespace

// A stencil's outline. It is a view of its own, so that its marching doesn't draw the wide halo again.
class QuilloraRulerView::Dashes : public View {
 public:
  Dashes(QuilloraRuler& ruler, QuilloraView& canvas) : ruler_(&ruler) {
    const QRectF part = (ruler.linePath().bounds().adjusted(-2, -2, 2, 2) & ruler.bounds()).toAlignedRect();
    setFrame(part);
    setBounds(part);
    loop().every(kDashStep, this, "march", [this, &canvas] {
      if (canvas.state() != QuilloraView::Idle || app().inBackground()) return;  // a stroke needs the time
      phase_ = (phase_ + 2) % 16;
      setNeedsDisplay();
    });
  }

 private:
  void drawRect(QPainter& painter) override {
    if (ruler_) ruler_->drawDashes(painter, phase_);
  }
  Weak<QuilloraRuler> ruler_;
  int phase_ = 0;
};

QuilloraRulerView::QuilloraRulerView(QuilloraView& canvas) : View(canvas.bounds()), canvas_(canvas) {
  setAutoresizingMask(FlexibleWidth | FlexibleHeight);
}

void QuilloraRulerView::setRuler(Ref<QuilloraRuler> ruler) {
  if (ruler == ruler_) return;
  if (ruler_) QuilloraTouch::removeModifier(ruler_.get());
  ruler_ = std::move(ruler);
  if (!ruler_) return rulerDidChange();
  QuilloraTouch::addModifier(ruler_);
  ruler_->changed.connect(this, "redraw", [this] { rulerDidChange(); });
  ruler_->setBounds(bounds());
}

void QuilloraRulerView::rulerDidChange() {
  if (dashes_) std::exchange(dashes_, nullptr)->removeFromSuperview();
  if (ruler_ && !ruler_->isUpdateAllowed()) addSubview(dashes_ = make<Dashes>(*ruler_, canvas_));
  setNeedsDisplay();
}

void QuilloraRulerView::layoutSubviews() {
  if (ruler_ && ruler_->bounds() != bounds()) ruler_->setBounds(bounds());
}

void QuilloraRulerView::drawRect(QPainter& painter) {
  if (ruler_) ruler_->drawRect(painter);
}

View* QuilloraRulerView::hitTest(QPointF point) {
  if (!ruler_ || alpha() < 0.01 || canvas_.state() != QuilloraView::Idle) return nullptr;
  return ruler_->isActive() || ruler_->hitTest(point) ? this : nullptr;
}

void QuilloraRulerView::touchesBegan(const Touches& touches, const TouchEvent&) {
  grabbed();
  if (ruler_) ruler_->touchesBegan(touches);
}

void QuilloraRulerView::touchesMoved(const Touches& touches, const TouchEvent&) {
  if (ruler_) ruler_->touchesMoved(touches);
}

void QuilloraRulerView::touchesEnded(const Touches& touches, const TouchEvent&) {
  if (!ruler_) return;
  ruler_->touchesEnded(touches);
  // Another finger may have made it a stencil while it was held.
  if (!ruler_->isActive() && !ruler_->isUpdateAllowed()) ruler_->generateMaskIfNeeded();
}

bool QuilloraRulerView::wheelMoved(const Wheel& wheel) {
  return ruler_ && ruler_->scaleAndTurn(wheel.zoom, wheel.delta.y() * kWheelTurn);
}
