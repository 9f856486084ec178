#pragma once
// Makes the guides, one at a time. Its view goes into the canvas view, and so lies and turns with it.

#include "kit/controller.h"
#include "ui/canvas/guides/ruler_view.h"
#include "ui/canvas/guides/shape_outlines.h"

class QuilloraRulerViewController : public Controller {
 public:
  enum class Type { None, Straight, Symmetry, Grid, Circle, Oval, Bezier, Shape };  // Circle is the arc
  explicit QuilloraRulerViewController(QuilloraView& canvas);

  QuilloraRuler* ruler() const { return rulerView_->ruler(); }
  Type type() const { return type_; }
  void setType(Type type);  // the last guide's mask goes with it
  RulerShape shape() const { return shape_; }
  void setShape(RulerShape shape);
  DrawOption drawOption() const { return ruler() ? ruler()->option() : DrawOption::OnLine; }
  void setDrawOption(DrawOption option);

  void showHelpInView(View& screen);
  void setHelperVisible(bool visible, bool animated);  // out of sight it can't be grabbed

  void loadView() override { setView(rulerView_); }

 private:
  Ref<QuilloraRuler> makeRuler() const;

  QuilloraView& canvas_;
  Ref<QuilloraRulerView> rulerView_;
  Type type_ = Type::None;
  RulerShape shape_ = RulerShape::Oval;
  bool helperVisible_ = true;
};
