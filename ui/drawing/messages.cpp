#include "ui/drawing/messages.h"

#include "kit/animate.h"
#include "kit/controls/alert.h"
#include "services/app.h"

void Messages::tell(const Message& message) {
  if (app().inBackground()) return unread_.push_back(message);
  // A save that fails is tried again and again, maybe while nobody is there to read.
  const QString text = message.title + '\n' + message.text;
  if (told_ && told_->isShown() && text == toldText_ && !message.then) return;
  auto alert = make<Alert>(tr(message.title), tr(message.text));
  told_ = alert;
  toldText_ = text;
  alert->button(tr(message.button), Alert::Normal, message.then);
  alert->show();
}

void Messages::tellUnread() {
  for (const Message& message : std::exchange(unread_, {})) tell(message);
}

QString Messages::takeLastUnread() {
  const auto unread = std::exchange(unread_, {});
  return unread.empty() ? QString() : tr(unread.back().text);
}

void showFeedbackOver(View& over, const QString& title, const QString& icon) {
  const TextLook look{.font = systemFont(17, 600), .color = Qt::white, .alignment = Qt::AlignVCenter | Qt::AlignLeft};
  const Image picture = icon.isEmpty() ? Image() : imageNamed(icon);
  const double text = measure(title, look).width(), left = picture.isNull() ? 24 : 56;
  auto notice = make<View>(QRectF((over.width() - text - left - 24) / 2, 80, text + left + 24, 48));
  notice->setBackgroundColor(app().bundle.color("plaque"));
  notice->setCornerRadius(24);
  notice->setUserInteractionEnabled(false);
  notice->setTintColor(Qt::white);
  auto label = make<Label>(QRectF(left, 0, text + 2, 48));
  label->setLook(look);
  label->setText(title);
  notice->addSubview(label);
  if (!picture.isNull()) {
    auto image = make<ImageView>(QRectF(20, 12, 24, 24));
    image->setImage(picture.asTemplate());
    notice->addSubview(image);
  }
  over.addSubview(notice);
  notice->setAlpha(0);
  animate({.seconds = 0.2}, [&] { notice->setAlpha(1); });
  animate(
      {.seconds = 0.25, .delay = 1.2}, [&] { notice->setAlpha(0); }, [notice] { notice->removeFromSuperview(); });
}
