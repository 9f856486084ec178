#include "screens/drawing/controls/messages.h"

#include "kit/controls/alert.h"
#include "services/app.h"

void Messages::tell(const Message& message) {
  if (app().inBackground()) return unread_.push_back(message);
  // A save that fails is tried again and again, maybe while nobody is there to read.
  const QString text = message.title + '\n' + message.text;
  if (told_ && told_->isShown() && text == toldText_ && !message.then) return;
  auto alert = make<QuilloraAlertView>(tr(message.title), tr(message.text));
  told_ = alert;
  toldText_ = text;
  alert->button(tr(message.button), QuilloraAlertView::Normal, message.then);
  alert->show();
}

void Messages::tellUnread() {
  for (const Message& message : std::exchange(unread_, {})) tell(message);
}

QString Messages::takeLastUnread() {
  const auto unread = std::exchange(unread_, {});
  return unread.empty() ? QString() : tr(unread.back().text);
}
