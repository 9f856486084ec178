#pragma once
// The sign-in of OAuth 1.0a: a request token, the user's consent in the browser, and the access token for it.

#include "sharing/upload/oauth_signature.h"
#include "sharing/upload/sharer.h"
#include "sharing/upload/sign_in_page.h"

class OAuthSharer : public QuilloraSharing, public QuilloraSharingAuthViewControllerDelegate {
 protected:
  struct Dialect {
    QString network;
    QString secondHost;  // the setting of the host that takes the pictures
    QString oauthPath;   // before "/request_token", "/authorize" and "/access_token"
    FormValues consent;  // more for the address of the authorisation page
    // The callback and the verifier travel in the header. Otherwise the callback is the registered one, and the
    // verifier is in the body.
    bool usesHeader = false;
  };
  explicit OAuthSharer(Dialect dialect);

  void sendSigned(HttpRequest request, const FormValues& signedParts, Transfer::Done done);

 private:
  void beginSignIn() override;
  void tokenAuthorize();
  void tokenAccess(const QString& verifier);
  void tokenAuthorizeViewDidFinish(const CallbackValues& values) override;
  void tokenAuthorizeViewDidFail(const QString& reason) override { warnOfAuthentFailureWithError(error(reason)); }
  void tokenAuthorizeCancelledView() override { warnOfAuthentFailureWithError({}); }
  QUrl authorizeCallbackURL() const override;

  // `done` gets the answer's values only if they are a token.
  void askForToken(const QString& step, const OAuthSignature& signature, std::function<void(const FormValues&)> done);
  QString setting(const QString& key) const { return title().toLower() + '/' + key; }
  OAuthToken consumer() const;

  const Dialect dialect_;
  OAuthToken requestToken_;
};
