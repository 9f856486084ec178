#pragma once
// Views of the kit with one thing more. QuilloraPassthroughView and DrawingPimmScrollView, in ui/common/look.h, are of
// the same kind.

#include "kit/controls/control.h"
#include "kit/controls/scroll.h"
#include "kit/controls/widgets.h"

// A label whose text keeps away from its edges.
class QuilloraLabel : public Label {
 public:
  using Label::Label;
  QMarginsF insets() const { return insets_; }
  void setInsets(QMarginsF insets);
  void drawRect(QPainter& painter) override;
  QSizeF sizeThatFits(QSizeF limit) const override;

 private:
  QMarginsF insets_;
};

// A finger that starts on a control scrolls, as long as the view takes touches.
class QuilloraScrollView : public ScrollView {
 public:
  using ScrollView::ScrollView;
  bool touchesShouldCancelInContentView(View*) override { return userInteractionEnabled(); }
};

// Hands a touch on its own area to whatever its superview would find without it, be it the superview itself.
class QuilloraUIView : public View {
 public:
  using View::View;
  View* hitTest(QPointF point) override;

 private:
  bool isAsking_ = false;
};

struct UIStackViewWithLayoutParent {
  virtual ~UIStackViewWithLayoutParent() = default;
  virtual void updateUnderlinePosition() {}
};

// A row of tabs, whose underline has to follow them.
class UIStackViewWithLayout : public StackView {
 public:
  using StackView::StackView;
  Delegate<UIStackViewWithLayoutParent> parent;  // is told after every layout
  void layoutSubviews() override;
};

// Tracing paper that lies only behind the subviews of its content view.
class QuilloraMaskedVisualEffectView : public View {
 public:
  explicit QuilloraMaskedVisualEffectView(QRectF frame = {});
  View& contentView() { return *contentView_; }
  void layoutSubviews() override;

 private:
  Ref<View> contentView_;
};
