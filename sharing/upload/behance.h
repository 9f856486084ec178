#pragma once
// Works in progress in the user's portfolio; the sign-in is OAuth 2's authorisation code (RFC 6749).

#include "sharing/upload/sharer.h"
#include "sharing/upload/sign_in_page.h"

class QuilloraSharingBehance : public QuilloraSharing, public QuilloraSharingAuthViewControllerDelegate {
 public:
  struct Post {
    QByteArray png;
    QString title, description, tags;
    bool isPrivate = false;
  };
  QuilloraSharingBehance();

  void uploadImage(const Post& post, UploadDone done);

 private:
  void beginSignIn() override;
  void requestAccessToken(const QString& code);
  void tokenAuthorizeViewDidFinishWithSuccess(bool success, const CallbackValues& queryParams,
                                              const QString& reason) override;
  void tokenAuthorizeCancelledView() override { warnOfAuthentFailureWithError({}); }
  QUrl authorizeCallbackURL() const override;
  Error notAuthorized() const;

  QString state_;  // ties the callback to this sign-in
};
