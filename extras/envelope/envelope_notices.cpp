#include "extras/envelope/envelope_notices.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "kit/window/window.h"
#include "services/app.h"
#include "ui/common/look.h"

namespace {

constexpr double kHelpFade = 0.5;

void addHint(View& to, const QString& text, double y) {
  const auto hint = make<Label>();
  hint->setLook({.font = systemFont(17), .color = Qt::white, .alignment = Qt::AlignCenter});
  hint->setText(text);
  hint->setBackgroundColor(colorNamed("help"));
  hint->setBounds({0, 0, std::ceil(hint->sizeThatFits(to.bounds().size()).width()) + 32, 44});
  hint->setCenter({to.width() / 2, y});
  hint->setAutoresizingMask(FlexibleLeft | FlexibleRight);
  to.addSubview(hint);
}

void fadeAway(const Ref<View>& view, Motion motion) {
  animate(
      motion, [&] { view->setAlpha(0); }, [view] { view->removeFromSuperview(); });
}

void sharingHelp(View& envelope) {
  const auto help = make<Control>(envelope.bounds());
  addHint(*help, tr("Drag stamps onto the envelope"), 140);
  addHint(*help, tr("Swipe the drawing up to send it"), 350);
  addHint(*help, tr("Swipe it down to cancel"), 406);
  const auto hideHelp = [help = Weak<View>(help)] {
    withdrawOverlay(*help);
    fadeAway(help.lock(), {.seconds = kHelpFade});
  };
  help->on(Control::UpInside, help.get(), "hide", hideHelp);
  help->setAutoresizingMask(kFills);
  help->setAlpha(0);
  envelope.addSubview(help);
  presentOverlay(*help, {.cancel = hideHelp, .confirm = hideHelp});
  animate({.seconds = kHelpFade, .touches = true}, [&] { help->setAlpha(1); });
}

}  // namespace

void showSharingHelpIfNeeded(View& envelope) {
  struct Launch {
    bool hasConsidered = false;
  };
  constexpr const char* kCountKey = "QuilloraShareHelp";
  const qint64 count = app().defaults.integerForKey(kCountKey);
  if (std::exchange(app().shared<Launch>().hasConsidered, true) || count > 2) return;
  app().defaults.set(kCountKey, count + 1);
  sharingHelp(envelope);
}

void showPostedMark() {
  View& root = keyWindow()->root();
  const auto mark = make<ImageView>(imageNamed("Message.Posted.png"));
  mark->setName("posted");
  mark->setCenter(root.bounds().center());
  mark->setUserInteractionEnabled(false);
  root.addSubview(mark);
  fadeAway(mark, {.delay = 1});
}
