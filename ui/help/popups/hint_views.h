#pragma once
// The blue boxes and the ring, and how every help view takes a touch.

#include "kit/controls/control.h"
#include "ui/help/popups/arrow_layout.h"

class QuilloraHelpPopup;

// A tap is told to the popup. So is a touch that moves; but that was meant for what lies below, and begins again there:
// a hint never takes a stroke.
class QuilloraHelpPopupControl : public Control {
 public:
  using Control::Control;
  Weak<QuilloraHelpPopup> delegate;
  bool passThrough = false;  // only its buttons are hit
  View* hitTest(QPointF point) override;
  void close();

 private:
  bool continueTracking(Touch& touch) override;
  void endTracking(Touch& touch) override;
};

class QuilloraHelpPopupArrowView : public QuilloraHelpPopupControl {
 public:
  // Around a title; or around a card, which is the body then.
  QuilloraHelpPopupArrowView(Ref<View> content, bool transparent);
  QSizeF bodySize(double widest = 1e4) const;
  Arrow direction() const { return direction_; }
  void pointAt(QPointF tip, Arrow direction, double widest = 1e4);  // in its superview; a title wraps if it must
  bool pointInside(QPointF point) const override;

 private:
  void drawRect(QPainter& painter) override;
  QMarginsF padding() const;

  Ref<View> content_;
  bool transparent_;
  Arrow direction_ = Arrow::Top;
};

class QuilloraHelpPopupCircleView : public QuilloraHelpPopupControl {
 public:
  explicit QuilloraHelpPopupCircleView(QPointF centre);

 private:
  void drawRect(QPainter& painter) override;
};

Ref<Label> makeHintTitle(const QString& title);
Ref<QuilloraHelpPopupControl> makeBoxBeside(QRectF target, Arrow direction, const QString& title);
