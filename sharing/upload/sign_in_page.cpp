#include "sharing/upload/sign_in_page.h"

#include "kit/controls/navigation_bar.h"
#include "kit/controls/widgets.h"
#include "services/app.h"
#include "services/desktop/desktop.h"
#include "ui/common/look.h"

QuilloraSharingAuthViewController::QuilloraSharingAuthViewController(QString network, QUrl authorizeURL,
                                                                     PageDelegate delegate)
    : network_(std::move(network)), authorizeURL_(std::move(authorizeURL)), delegate_(std::move(delegate)) {}

void QuilloraSharingAuthViewController::show() {
  const Weak<QuilloraSharingAuthViewController> self(this);
  const auto reached = [self](const QString& query) {
    if (self) self->callbackReached(query);
  };
  const QUrl callback = delegate_->authorizeCallbackURL();
  if (!listener_.listen(callback, reached))
    return delegate_->tokenAuthorizeViewDidFinishWithSuccess(
        false, {},
        tr("Quillora can't wait for the sign-in at %1. Choose another callback address in the settings file.")
            .arg(callback.toString()));
  if (!desktop().openAddress(authorizeURL_)) {
    listener_.close();
    return delegate_->tokenAuthorizeViewDidFinishWithSuccess(false, {},
                                                             tr("No browser could be opened for the sign-in."));
  }
  presentOnTop(self.lock(), Presentation::FormSheet, true);
}

void QuilloraSharingAuthViewController::loadView() {
  constexpr double kInset = 24, kHead = NavigationBar::kHeight;
  const double width = app().device.isPhone() ? 272 : 360;
  setView(make<View>(QRectF(0, 0, width, kHead + 112)));
  dressPanel(view());

  const auto spinner = make<Spinner>();
  spinner->start();
  const auto bar = make<NavigationBar>(QRectF(0, 0, width, kHead),
                                       NavigationItem{.title = network_,
                                                      .leftButtons = {{tr("Cancel"), [this] { cancel(); }}},
                                                      .rightButtons = {{.customView = spinner}}});
  bar->setHasTransparentBackground(true);
  view().addSubview(bar);

  const auto text = make<Label>(QRectF(kInset, kHead, width - 2 * kInset, 96));
  text->setLook({.font = systemFont(15), .color = colorNamed("ink"), .alignment = Qt::AlignCenter, .lines = 0});
  text->setText(tr("Sign in to %1 in your browser.\nQuillora goes on as soon as you have.").arg(network_));
  view().addSubview(text);
}

void QuilloraSharingAuthViewController::callbackReached(const QString& query) {
  if (query.isEmpty()) return cancel();
  leave([query](PageDelegate delegate) {
    delegate->tokenAuthorizeViewDidFinishWithSuccess(true, callbackValues(query), {});
  });
}

void QuilloraSharingAuthViewController::cancel() {
  leave([](PageDelegate delegate) { delegate->tokenAuthorizeCancelledView(); });
}

// Somebody else has taken the card away: the sharer would wait for ever.
void QuilloraSharingAuthViewController::onViewDidDisappear() {
  listener_.close();
  if (delegate_) loop().post([delegate = std::exchange(delegate_, {})] { delegate->tokenAuthorizeCancelledView(); });
}

void QuilloraSharingAuthViewController::leave(std::function<void(PageDelegate)> report) {
  if (!delegate_) return;
  listener_.close();
  dismiss(true, [report, delegate = std::exchange(delegate_, {})] { report(delegate); });
}
