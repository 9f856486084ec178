#pragma once
// The user signs in with their own browser. This card stands meanwhile, and waits for the callback or for Cancel.

#include "kit/controller.h"
#include "sharing/upload/callback_listener.h"

// It hears exactly one of the three, when the card has left.
struct QuilloraSharingAuthViewControllerDelegate {
  virtual ~QuilloraSharingAuthViewControllerDelegate() = default;
  virtual void tokenAuthorizeViewDidFinish(const CallbackValues&) {}  // anybody may have sent them: check them
  virtual void tokenAuthorizeViewDidFail(const QString& /*reason*/) {}
  virtual void tokenAuthorizeCancelledView() {}
  virtual QUrl authorizeCallbackURL() const { return {}; }
};

class QuilloraSharingAuthViewController : public Controller {
 public:
  using PageDelegate = Delegate<QuilloraSharingAuthViewControllerDelegate>;
  QuilloraSharingAuthViewController(QString network, QUrl authorizeURL, PageDelegate delegate);

  void show();
  void cancel();
  void escapePressed() override { cancel(); }
  void loadView() override;

 private:
  void onViewDidDisappear() override;
  void callbackReached(const QString& query);
  void leave(std::function<void(PageDelegate)> report);

  const QString network_;
  const QUrl authorizeURL_;
  PageDelegate delegate_;
  CallbackListener listener_;
};
