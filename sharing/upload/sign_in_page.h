#pragma once
// The user signs in with their own browser. This card stands meanwhile, and waits for the callback or for Cancel.

#include "kit/controller.h"
#include "sharing/upload/callback_listener.h"

struct QuilloraSharingAuthViewControllerDelegate {
  virtual ~QuilloraSharingAuthViewControllerDelegate() = default;
  // It hears exactly one of the two, when the card has left. Anybody may have sent the values: check them. Without
  // success there are none, and `reason` is for the user.
  virtual void tokenAuthorizeViewDidFinishWithSuccess(bool /*success*/, const CallbackValues& /*queryParams*/,
                                                      const QString& /*reason*/) {}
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
