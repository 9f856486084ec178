#pragma once
// The sign-in of OAuth 1.0a: a request token, the user's consent in the browser, and the access token for it.

#include "sharing/upload/oauth_signature.h"
#include "sharing/upload/sharer.h"
#include "sharing/upload/sign_in_page.h"

class OAuthSharer : public QuilloraSharing, public QuilloraSharingAuthViewControllerDelegate {
 public:
  void tokenAccess(bool refresh = false);  // for the request token, or a new one for the access token

 protected:
  struct Dialect {
    QString network;
    QString secondHost;  // the setting of the host that takes the pictures
    QString oauthPath;   // before "/request_token", "/authorize" and "/access_token"
    FormValues consent;  // more for the address of the authorisation page
  };
  explicit OAuthSharer(Dialect dialect);

  void sendSigned(HttpRequest request, const FormValues& signedParts, Transfer::Done done);

 private:
  void beginSignIn() override;
  void tokenRequestTicketDidFinish(const HttpReply& ticket);
  void tokenAuthorize();
  void tokenAccessTicketDidFinish(const HttpReply& ticket);
  void storeAccessToken(const FormValues& answer);
  void tokenAuthorizeViewDidFinishWithSuccess(bool success, const CallbackValues& queryParams,
                                              const QString& reason) override;
  void tokenAuthorizeCancelledView() override { warnOfAuthentFailureWithError({}); }
  QUrl authorizeCallbackURL() const override;

  QUrl requestURL() const { return addressAt(setting("host"), dialect_.oauthPath + "/request_token"); }
  QUrl accessURL() const { return addressAt(setting("host"), dialect_.oauthPath + "/access_token"); }
  QUrl authorizeURL() const;
  QString setting(const QString& key) const { return title().toLower() + '/' + key; }
  OAuthToken consumer() const;
  OAuthToken accessToken() const { return {getAuthValueForKey("accessKey"), getAuthValueForKey("accessSecret")}; }

  const Dialect dialect_;
  OAuthToken requestToken_;
  QString verifier_;
};
