#include "extras/panels/vesk_help.h"

#include "kit/controls/control.h"
#include "kit/controls/popover.h"
#include "kit/input/gesture.h"
#include "services/app.h"

namespace {

constexpr QSizeF kLeastSize(240, 80);
constexpr QMarginsF kMargins(40, 42, 40, 42);

struct Run {
  Weak<Popover> popover;
  QSet<QString> shownKeys;
};

bool countShowing(const QString& key, qint64 maxCount) {
  QSet<QString>& shown = app().shared<Run>().shownKeys;
  if (app().defaults.boolForKey("ContextualHelpDisabled") || shown.contains(key)) return false;
  shown.insert(key);
  const QString record = "VeskHelp~" + key;
  const qint64 count = app().defaults.integerForKey(record);
  if (count >= maxCount) return false;
  app().defaults.set(record, count + 1);
  return true;
}

Ref<Popover> makePopover(const QString& text) {
  auto label = make<Label>();
  label->setLook({.alignment = Qt::AlignCenter, .lines = 0, .paragraphSpacing = 4});
  label->setText(text);
  const QSizeF size = label->sizeThatFits({kLeastSize.width(), 1e4}).grownBy(kMargins).expandedTo(kLeastSize);
  auto content = make<View>(QRectF(QPointF(), size));
  content->addSubview(label);
  label->setFrame(content->bounds().marginsRemoved(kMargins));
  label->setAutoresizingMask(FlexibleWidth | FlexibleHeight);

  auto popover = make<Popover>(content);
  auto tap = make<Tap>();
  tap->on(popover.get(), "close", [shown = popover.get()](Gesture&) { shown->dismiss(); });
  content->addGestureRecognizer(tap);
  return popover;
}

}  // namespace

bool VeskHelp::showHelpForKey(const QString& key, const QString& message, View& anchor, qint64 maxCount) {
  Weak<Popover>& onScreen = app().shared<Run>().popover;
  if (onScreen && onScreen->isVisible()) {
    onScreen->dismiss(true, [=, anchor = Weak<View>(&anchor)] {
      if (anchor) showHelpForKey(key, message, *anchor, maxCount);
    });
    return true;
  }
  if (!countShowing(key, maxCount)) return false;
  const auto popover = makePopover(tr(message));
  popover->presentFromView(anchor);
  onScreen = popover;
  return true;
}
