#pragma once
// A few switchable layout rules instead of a constraint solver. When a superview lays out, each view takes its position
// from its own active rules, per axis: two equalities fix it, a missing size comes from sizeThatFits, then the limits
// clamp it. Views that it refers to come first. Views without rules keep their frames.

#include "kit/view.h"

// Autoresizing masks of what covers its superview, and of a card in its middle.
inline constexpr int kFills = FlexibleWidth | FlexibleHeight;
inline constexpr int kStaysCentered = FlexibleLeft | FlexibleRight | FlexibleTop | FlexibleBottom;

enum class Edge { Left, Right, Top, Bottom, CenterX, CenterY, Width, Height };
enum class Fit { Equal, AtLeast, AtMost };

// edge = | >= | <= factor x other edge + constant; with no other view the constant stands alone.
class Rule : public Object {
 public:
  Rule(View& view, Edge edge, View* other, Edge otherEdge, double constant, Fit fit, double factor);
  bool active() const { return active_; }
  void setActive(bool active);
  double constant() const { return constant_; }
  void setConstant(double constant);
  double factor() const { return factor_; }
  void setFactor(double factor);

  const Edge edge, otherEdge;
  const Fit fit;
  View* other() const { return other_.get(); }

  static Ref<Rule> add(View& view, Ref<Rule> rule);
  static void place(View& superview);  // gives its subviews the frames that their rules ask for

 private:
  void changed();
  Weak<View> view_, other_;
  bool active_ = true;
  double constant_, factor_;
};

Ref<Rule> rule(View& view, Edge edge, View* other, Edge otherEdge, double constant = 0, Fit fit = Fit::Equal,
               double factor = 1);
Ref<Rule> rule(View& view, Edge edge, double constant, Fit fit = Fit::Equal);
void pinEdges(View& view, View& to, double inset = 0);
