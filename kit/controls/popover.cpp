#include "kit/controls/popover.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "kit/window/window.h"
#include "services/app.h"

namespace {

constexpr double kGap = 8;  // to the source, and to the edges of the screen
constexpr double kCorner = 10;
constexpr Motion kFade{.seconds = 0.2, .touches = true};

Ref<View> makeCard() {
  auto card = make<View>();
  card->setBackgroundColor(app().bundle.color("panel"));
  card->setCornerRadius(kCorner);
  card->setClipsToBounds(true);
  card->setBorderColor(app().bundle.color("line"));
  card->setBorderWidth(0.5);
  card->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  return card;
}

}  // namespace

QRectF popoverFrame(QSizeF size, QRectF source, QRectF screen, int arrows) {
  const QRectF room = screen.adjusted(kGap, kGap, -kGap, -kGap);
  size = size.boundedTo(room.size());
  const QPointF centred = source.center() - QPointF(size.width(), size.height()) / 2;
  const double below = source.bottom() + kGap, above = source.top() - kGap - size.height();
  const double right = source.right() + kGap, left = source.left() - kGap - size.width();
  const struct {
    int arrow;
    QPointF corner;
    double spare;
  } sides[] = {{ArrowUp, {centred.x(), below}, room.bottom() - below - size.height()},
               {ArrowDown, {centred.x(), above}, above - room.top()},
               {ArrowLeft, {right, centred.y()}, room.right() - right - size.width()},
               {ArrowRight, {left, centred.y()}, left - room.left()}};

  QPointF corner = centred;
  double mostSpare = -INFINITY;
  for (const auto& side : sides) {
    if (!(arrows & side.arrow) || mostSpare >= 0 || side.spare <= mostSpare) continue;
    corner = side.corner;
    mostSpare = side.spare;
  }
  const auto within = [](double at, double least, double most) {
    return std::round(std::max(least, std::min(at, most)));
  };
  return {QPointF(within(corner.x(), room.left(), room.right() - size.width()),
                  within(corner.y(), room.top(), room.bottom() - size.height())),
          size};
}

Popover::Popover(Ref<Controller> content, QSizeF contentSize)
    : controller_(std::move(content)), card_(makeCard()), contentSize_(contentSize) {
  addSubview(card_);
}

Popover::Popover(Ref<View> content) : Popover(nullptr, content->bounds().size()) { content_ = std::move(content); }

void Popover::setContentSize(QSizeF size) {
  contentSize_ = size;
  place();
}

void Popover::place() {
  if (!visible_ || !sourceView_) return;
  card_->setFrame(popoverFrame(contentSize_, sourceView_->convertRectToView(source_, nullptr), bounds(), arrows_));
  content_->setFrame(card_->bounds());
}

void Popover::presentFromRect(QRectF rect, View& inView, int arrows, bool animated) {
  Window* window = inView.window() ? inView.window() : keyWindow();
  if (!window) return;
  loop().cancel(this, "leave");
  if (controller_) content_ = controller_->viewRef();
  sourceView_ = &inView;
  source_ = rect;
  arrows_ = arrows;
  visible_ = true;
  setFrame(window->root().bounds());
  setAutoresizingMask(kFills);
  setUserInteractionEnabled(true);
  place();
  card_->addSubview(content_);
  window->root().addSubview(Weak<View>(this).lock());
  presentOverlay(*this, {.cancel = [this] { dismissByUser(); }});
  card_->setAlpha(animated ? 0 : 1);
  if (animated) animate(kFade, [this] { card_->setAlpha(1); });
}

void Popover::dismiss(bool animated, std::function<void()> done) {
  const bool fades = std::exchange(visible_, false) && animated;
  withdrawOverlay(*this);
  setUserInteractionEnabled(false);
  if (fades) {
    animate(kFade, [this] { card_->setAlpha(0); });
    loop().after(kFade.seconds, this, "leave", [this] { removeFromSuperview(); });
  } else if (!animated) {
    removeFromSuperview();
  }
  if (done) loop().after(fades ? kFade.seconds : 0, nullptr, nullptr, std::move(done));
}

void Popover::dismissByUser() {
  if (!visible_) return;
  dismiss();
  if (const auto tell = didDismiss) tell();
}

void Popover::touchesBegan(const Touches& touches, const TouchEvent&) {
  if (touches.first()->view() == this) dismissByUser();
}
