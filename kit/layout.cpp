#include "kit/layout.h"

#include <functional>
#include <optional>
#include <set>
#include <vector>

Rule::Rule(View& view, Edge edge, View* other, Edge otherEdge, double constant, Fit fit, double factor)
    : edge(edge), otherEdge(otherEdge), fit(fit), view_(&view), other_(other), constant_(constant), factor_(factor) {}

void Rule::setActive(bool active) {
  if (active_ != active) active_ = active, changed();
}
void Rule::setConstant(double constant) {
  if (constant_ != constant) constant_ = constant, changed();
}
void Rule::setFactor(double factor) {
  if (factor_ != factor) factor_ = factor, changed();
}

void Rule::changed() {
  if (view_ && view_->superview()) view_->superview()->setNeedsLayout();
}

Ref<Rule> rule(View& view, Edge edge, View* other, Edge otherEdge, double constant, Fit fit, double factor) {
  return Rule::add(view, make<Rule>(view, edge, other, otherEdge, constant, fit, factor));
}

Ref<Rule> rule(View& view, Edge edge, double constant, Fit fit) {
  return rule(view, edge, nullptr, edge, constant, fit);
}

void pinEdges(View& view, View& to, double inset) {
  rule(view, Edge::Left, &to, Edge::Left, inset);
  rule(view, Edge::Right, &to, Edge::Right, -inset);
  rule(view, Edge::Top, &to, Edge::Top, inset);
  rule(view, Edge::Bottom, &to, Edge::Bottom, -inset);
}

Ref<Rule> Rule::add(View& view, Ref<Rule> rule) {
  view.rules_.append(rule);
  rule->changed();
  return rule;
}

namespace {

struct Span {  // one axis of a frame
  double from, size;
  double to() const { return from + size; }
};

enum class Place { Low, High, Middle, Size };
Place placeOf(Edge edge) {
  switch (edge) {
    case Edge::Left:
    case Edge::Top:
      return Place::Low;
    case Edge::Right:
    case Edge::Bottom:
      return Place::High;
    case Edge::CenterX:
    case Edge::CenterY:
      return Place::Middle;
    default:
      return Place::Size;
  }
}
bool isAcross(Edge edge) {
  return edge == Edge::Left || edge == Edge::Right || edge == Edge::CenterX || edge == Edge::Width;
}

double valueOf(const Span& span, Edge edge) {
  switch (placeOf(edge)) {
    case Place::Low:
      return span.from;
    case Place::High:
      return span.to();
    case Place::Middle:
      return span.from + span.size / 2;
    default:
      return span.size;
  }
}

struct Wish {
  Place place;
  Fit fit;
  double value;
};

// Two equalities fix the span, `natural` is the size when none is told, then the limits clamp it.
template <class Natural>
Span resolve(const std::vector<Wish>& wishes, Span now, Natural natural) {
  std::optional<double> low, high, middle, size;
  for (auto& wish : wishes)
    if (wish.fit == Fit::Equal)
      (wish.place == Place::Low    ? low
       : wish.place == Place::High ? high
       : wish.place == Place::Size ? size
                                   : middle) = wish.value;
  if (!size) {
    if (low && high)
      size = *high - *low;
    else if (low && middle)
      size = 2 * (*middle - *low);
    else if (high && middle)
      size = 2 * (*high - *middle);
    else
      size = natural();
  }
  for (auto& wish : wishes)
    if (wish.place == Place::Size && wish.fit != Fit::Equal)
      size = wish.fit == Fit::AtLeast ? std::max(*size, wish.value) : std::min(*size, wish.value);
  Span span{low ? *low : high ? *high - *size : middle ? *middle - *size / 2 : now.from, std::max(0., *size)};
  for (auto& wish : wishes) {  // a limit of a free edge moves the span, one of the other edge of a fixed one cuts it
    if (wish.place == Place::Size || wish.fit == Fit::Equal) continue;
    const double is = wish.place == Place::Low    ? span.from
                      : wish.place == Place::High ? span.to()
                                                  : span.from + span.size / 2;
    const double by = wish.fit == Fit::AtLeast ? std::max(0., wish.value - is) : std::min(0., wish.value - is);
    if (by == 0) continue;
    if (wish.place == Place::High && low)
      span.size = std::max(0., span.size + by);
    else if (wish.place == Place::Low && high)
      span.from += by, span.size = std::max(0., span.size - by);
    else
      span.from += by;
  }
  return span;
}

}  // namespace

void Rule::place(View& superview) {
  std::set<View*> placed;
  std::function<void(View&)> place = [&](View& view) {
    if (!placed.insert(&view).second) return;
    std::vector<Wish> across, down;
    auto spans = [&](const QRectF& f) { return std::pair(Span{f.x(), f.width()}, Span{f.y(), f.height()}); };
    for (auto& rule : QList(view.rules_)) {
      if (!rule->active_) continue;
      double value = rule->constant_;
      if (View* other = rule->other()) {
        if (other->superview() == &superview) place(*other);  // those that it refers to come first
        const QRectF frame = other == &superview                ? superview.bounds()
                             : other->superview() == &superview ? other->frameWithoutTransform()
                                                                : other->convertRectToView(other->bounds(), &superview);
        const auto [x, y] = spans(frame);
        value += rule->factor_ * valueOf(isAcross(rule->otherEdge) ? x : y, rule->otherEdge);
      }
      (isAcross(rule->edge) ? across : down).push_back({placeOf(rule->edge), rule->fit, value});
    }
    if (across.empty() && down.empty()) return;
    auto [x, y] = spans(view.frameWithoutTransform());
    double widest = 1e6;
    for (auto& wish : across)
      if (wish.place == Place::Size && wish.fit == Fit::AtMost) widest = std::min(widest, wish.value);
    if (!across.empty()) x = resolve(across, x, [&] { return view.sizeThatFits({widest, 1e6}).width(); });
    if (!down.empty()) y = resolve(down, y, [&] { return view.sizeThatFits({x.size, 1e6}).height(); });
    view.setBounds({view.bounds().topLeft(), QSizeF(x.size, y.size)});
    view.setCenter({x.from + view.anchorPoint().x() * x.size, y.from + view.anchorPoint().y() * y.size});
  };
  for (auto& view : QList(superview.subviews())) place(*view);
}
