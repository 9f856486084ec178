// The show operations: which view each makes, and where it stands.
#include "kit/animate.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "ui/help/popups/help_popup.h"
#include "ui/help/popups/overlay_view.h"

namespace {

constexpr const char* kFeedbackKey = "quilloraHelpPopupCenteredKey";
constexpr double kCardDistance = 80;  // from the top or bottom of the container's safe part
constexpr double kPhoneMargin = 10, kTabletMargin = 125, kWidestAlert = 500, kHintGap = 8, kUnbounded = 1e4;

// The keys of the cards that are on screen.
struct Slots {
  std::optional<QString> top, bottom;
};

void takeSlot(std::optional<QString>& slot, const QString& key) {
  if (const auto before = std::exchange(slot, key)) QuilloraHelpPopup::dismissHelpForKey(*before, false);
}

double widestCard(const View& container, double onTablet) {
  return app().device.isPhone() ? container.width() - 2 * kPhoneMargin : onTablet;
}

// Hints that point at a control stay readable.
QRectF clearOfHints(QRectF card, const View& container, Qt::Edge edge) {
  QList<QRectF> hints = QuilloraHelpPopup::placesOfHintsIn(container);
  if (edge == Qt::BottomEdge) std::ranges::reverse(hints);
  for (const QRectF& hint : hints)
    if (card.intersects(hint))
      card.moveTop(edge == Qt::TopEdge ? hint.bottom() + kHintGap : hint.top() - kHintGap - card.height());
  return card;
}

void placeCard(View& card, const View& container, double widest, Qt::Edge edge) {
  const NoAnimation none;
  const QSizeF size = card.sizeThatFits({widest, kUnbounded});
  const QRectF room = container.bounds() - app().device.safeArea;
  const double y = edge == Qt::TopEdge ? room.top() + kCardDistance : room.bottom() - kCardDistance - size.height();
  const QRectF frame(QPointF(std::round(room.center().x() - size.width() / 2), y), size);
  card.setFrame(clearOfHints(frame, container, edge));
  card.setAutoresizingMask(FlexibleLeft | FlexibleRight | (edge == Qt::TopEdge ? 0 : FlexibleTop));
  card.layoutIfNeeded();
}

// A phone has little room beside a control: there the title wraps before the box leaves the container.
double widestBody(QPointF tip, Arrow direction, QRectF container) {
  if (!app().device.isPhone()) return kUnbounded;
  const double left = tip.x() - container.left() - kPhoneMargin, right = container.right() - kPhoneMargin - tip.x();
  const QRectF unit = frameForTip({}, {1, 1}, direction);
  const double arrow = unit.width() - 1;
  if (unit.left() >= 0) return right - arrow;
  return unit.right() <= 0 ? left - arrow : 2 * std::min(left, right);
}

Ref<QuilloraHelpPopupArrowView> makeArrowBox(View& target, View& container, Arrow direction, QPointF offset,
                                             const QString& title, QuilloraHelpPopup::Action action) {
  const NoAnimation none;
  const bool isCard = bool(action);
  Ref<View> content = makeHintTitle(title);
  if (isCard) {
    auto card = make<QuilloraHelpPopupOverlayView>(title, QString(), Image(), HelpStyle::Blue, std::move(action));
    card->makeCompact();
    card->passThrough = true;  // to the box around it
    content = card;
  }
  auto box = make<QuilloraHelpPopupArrowView>(content, isCard);
  const auto aim = [box = box.get(), target = Weak<View>(&target), container = Weak<View>(&container), direction,
                    offset] {
    if (!target || !container) return;
    const NoAnimation atOnce;
    container->layoutIfNeeded();
    const QRectF there = target->convertRectToView(target->bounds(), container.get());
    const QPointF tip = tipForTarget(there, direction) + offset;
    box->pointAt(tip, direction, widestBody(tip, direction, container->bounds()));
  };
  aim();
  logicalScreen().changed.connect(box.get(), "aim", aim);
  return box;
}

// It points at a place, not at a view that it could follow when the window changes.
void leaveWithPlace(View& hint, const QString& key) {
  logicalScreen().changed.connect(&hint, "place", [key] { QuilloraHelpPopup::dismissHelpForKey(key, false); });
}

}  // namespace

// Unlike a dismissal, this leaves the key's timer running.
QuilloraHelpPopup& QuilloraHelpPopup::readyToShow(const QString& key, bool exclusive) {
  QuilloraHelpPopup& popup = registered(key);
  if (exclusive)
    for (const Ref<View>& view : std::exchange(popup.helpViews_, {})) view->removeFromSuperview();
  return popup;
}

void QuilloraHelpPopup::showArrowBoxHelpForKey(const QString& key, View& container, QPointF point, Arrow direction,
                                               double offset, const QString& title, bool exclusive) {
  auto box = make<QuilloraHelpPopupArrowView>(makeHintTitle(title), false);
  direction = directionForFrame(box->bodySize(), container.bounds(), offset + kArrowLength, point, direction);
  const QPointF tip = tipForPoint(point, direction, offset);
  {
    const NoAnimation none;
    box->pointAt(tip, direction, widestBody(tip, direction, container.bounds()));
  }
  leaveWithPlace(*box, key);
  readyToShow(key, exclusive).addHelpView(box, container);
}

void QuilloraHelpPopup::showArrowBoxHelpForKey(const QString& key, View& target, View& container, Arrow direction,
                                               QPointF offset, const QString& title, Action action, bool exclusive) {
  readyToShow(key, exclusive)
      .addHelpView(makeArrowBox(target, container, direction, offset, title, std::move(action)), container);
}

void QuilloraHelpPopup::showArrowBoxHelpForKey(const QString& key, View& target, Arrow direction, QPointF offset,
                                               const QString& title, Action action, bool exclusive) {
  if (View* container = target.superview())
    showArrowBoxHelpForKey(key, target, *container, direction, offset, title, std::move(action), exclusive);
}

void QuilloraHelpPopup::showCircleHelpForKey(const QString& key, View& container, QPointF point, bool exclusive) {
  const auto circle = make<QuilloraHelpPopupCircleView>(point);
  leaveWithPlace(*circle, key);
  readyToShow(key, exclusive).addHelpView(circle, container);
}

void QuilloraHelpPopup::showBoxHelpForKey(const QString& key, View& target, Arrow direction, const QString& title,
                                          bool exclusive) {
  QuilloraHelpPopup& popup = readyToShow(key, exclusive);
  if (View* container = target.superview())
    popup.addHelpView(makeBoxBeside(target.frame(), direction, title), *container);
}

void QuilloraHelpPopup::showInfoBoxForKey(const QString& key, View& container, bool exclusive) {
  auto box = make<QuilloraHelpPopupOverlayView>(tr("Tap a hint to dismiss it"), QString(), imageNamed("fm.bt.info"),
                                                HelpStyle::Blue);
  const QSizeF size = box->sizeThatFits(container.bounds().size());
  box->setFrame({container.bounds().topRight() - QPointF(size.width(), 0), size});
  readyToShow(key, exclusive).addHelpView(box, container);
}

void QuilloraHelpPopup::addCard(Ref<QuilloraHelpPopupControl> card, View& container, double displayTime) {
  addHelpView(std::move(card), container, false);
  fadeOutTime = 0.3;
  setDismissTimer(displayTime);
  if (displayTime == 0) fadeOutAllHelpViews(fadeOutTime);
}

void QuilloraHelpPopup::showCenteredOverlayForKey(const QString& key, HelpStyle style, View& container,
                                                  const QString& title, const QString& subtext, const Image& icon,
                                                  double displayTime, Action action) {
  takeSlot(app().shared<Slots>().top, key);
  auto card = make<QuilloraHelpPopupOverlayView>(title, subtext, icon, style, std::move(action));
  placeCard(*card, container, widestCard(container, container.width() - 2 * kTabletMargin), Qt::TopEdge);
  registered(key).addCard(card, container, displayTime);
}

void QuilloraHelpPopup::showAlertForKey(const QString& key, HelpStyle style, View& container, const QString& title,
                                        const Image& icon, double displayTime, const QString& actionTitle1,
                                        Action action1, const QString& actionTitle2, Action action2) {
  takeSlot(app().shared<Slots>().top, key);
  auto card = make<QuilloraHelpPopupOverlayView>(title, QString(), icon, style);
  if (action1) card->addAnswer(actionTitle1, std::move(action1));
  if (action2) card->addAnswer(actionTitle2, std::move(action2));
  placeCard(*card, container, widestCard(container, kWidestAlert), Qt::TopEdge);
  registered(key).addCard(card, container, displayTime);
}

void QuilloraHelpPopup::showBottomCenteredBlurredBackgroundOverlayForKey(const QString& key, View& container,
                                                                         const QString& title, const QString& subtext,
                                                                         const Image& icon, double displayTime,
                                                                         Action action) {
  takeSlot(app().shared<Slots>().bottom, key);
  auto card = make<QuilloraHelpPopupOverlayView>(title, subtext, icon, HelpStyle::Plain, std::move(action));
  placeCard(*card, container, widestCard(container, kUnbounded), Qt::BottomEdge);
  registered(key).addCard(card, container, displayTime);
}

void QuilloraHelpPopup::showFeedbackInView(View& container, const QString& title, const QString& subtext,
                                           const Image& icon, double displayTime) {
  showCenteredOverlayForKey(kFeedbackKey, HelpStyle::Plain, container, title, subtext, icon, displayTime);
  setPassThrough(true, kFeedbackKey);
}
