#include "ui/common/helpers/view_extensions.h"

#include "kit/animate.h"
#include "services/loop.h"

namespace {

class SizeReader : public View {
 public:
  SizeReader(QRectF frame, std::function<void(QSizeF)> onChange) : View(frame), onChange_(std::move(onChange)) {}
  void layoutSubviews() override {
    if (std::exchange(told_, bounds().size()) != bounds().size()) onChange_(told_);
  }

 private:
  std::function<void(QSizeF)> onChange_;
  QSizeF told_{0, 0};
};

}  // namespace

void centerInSuperview(View& view) {
  if (!view.superview()) return;
  rule(view, Edge::CenterY, view.superview(), Edge::CenterY);
  rule(view, Edge::CenterX, view.superview(), Edge::CenterX);
}

void setSize(View& view, double width, double height) {
  rule(view, Edge::Width, width);
  rule(view, Edge::Height, height);
}

void setScale(View& view, double factor) { view.setTransform(QTransform::fromScale(factor, factor)); }

Ref<Rule> withMultiplier(Rule& rule, double multiplier) {
  rule.setFactor(multiplier);  // our rules can change, so it takes its own place
  return Weak<Rule>(&rule).lock();
}

void addTapGesture(View& view, Object* target, std::function<void()> action) {
  auto tap = make<Tap>();
  if (target) tap->on(target, "tap", [action = std::move(action)](Gesture&) { action(); });
  view.addGestureRecognizer(tap);
}

void animatePress(View& view) {
  loop().post([kept = Weak<View>(&view).lock()] {
    const auto springBack = [kept] {
      animate({.seconds = 0.7, .delay = 0.05, .damping = 0.2, .velocity = 0.1}, [&] { setScale(*kept, 1); });
    };
    animate(
        {.seconds = 0.1}, [&] { setScale(*kept, 0.84); }, springBack);
  });
}

void scrollToEndAndBack(ScrollView& view, ScrollType type, double returnAfter) {
  const QSizeF beyond = view.contentSize() - view.bounds().size();
  view.setContentOffset(type == ScrollType::Vertical ? QPointF(0, beyond.height() + view.contentInset().bottom())
                                                     : QPointF(beyond.width() + view.contentInset().right(), 0),
                        true);
  loop().after(returnAfter, &view, nullptr, [&view] { view.setContentOffset({}, true); });
}

void showScrollHint(ScrollView& view, ScrollType type, double after, double returnAfter) {
  loop().after(after, &view, nullptr, [=, &view] { scrollToEndAndBack(view, type, returnAfter); });
}

Ref<View> readSize(Ref<View> content, bool reads, std::function<void(QSizeF)> onChange) {
  if (!reads) return make<View>();
  auto group = make<SizeReader>(content->frame(), std::move(onChange));
  content->setFrame(group->bounds());
  content->setAutoresizingMask(FlexibleWidth | FlexibleHeight);
  group->addSubview(std::move(content));
  return group;
}
