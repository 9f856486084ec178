#include "sharing/upload/social_accounts.h"

#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/settings.h"
#include "sharing/upload/oauth_signature.h"

namespace {
constexpr const char *kTwitterHost = "twitter/upload_host", *kTwitterKey = "twitter/consumer_key",
                     *kTwitterSecret = "twitter/consumer_secret", *kFacebookHost = "facebook/graph_host";
}

void SocialAccount::askFor(const QList<Field>& fields) {
  const auto question =
      make<QuilloraAlertView>(title(), tr("Enter the access token of your account. It is kept in your keyring."));
  for (const Field& field : fields) question->field(field.placeholder, true);
  question->button(tr("Cancel"), QuilloraAlertView::CancelButton).button(tr("OK"));
  question->completion = [this, fields](QuilloraAlertView& alert, int button) {
    if (button != 1) return warnOfAuthentFailureWithError({});
    for (int i = 0; i < fields.size(); ++i) setAuthValue(alert.fieldText(i).trimmed(), fields[i].key);
    if (!authentIsNeeded()) return warnOfAuthentSuccess();
    logout();
    warnOfAuthentFailureWithError(wrongPassword());
  };
  question->show();
}

TwitterAccount::TwitterAccount()
    : SocialAccount(
          {"Twitter", "Twitter", {kTwitterHost, kTwitterKey, kTwitterSecret}, {"accessKey", "accessSecret"}}) {}

void TwitterAccount::beginSignIn() {
  askFor({{"accessKey", tr("Access token")}, {"accessSecret", tr("Secret of the token")}});
}

void TwitterAccount::post(const QByteArray& png, const QString& message, UploadDone done) {
  const OAuthSignature signature{{settings().text(kTwitterKey), settings().text(kTwitterSecret)},
                                 {getAuthValueForKey("accessKey"), getAuthValueForKey("accessSecret")}};
  const HttpRequest request =
      multipartPost(addressAt(kTwitterHost, "/1/statuses/update_with_media.json"),
                    {{"media[]", png, "multipart/form-data"}, {"status", message.toUtf8(), "multipart/form-data"}});
  send(signedWith(signature, request), [this, done](const HttpReply& reply) { done(failureOf(reply)); });
}

FacebookAccount::FacebookAccount() : SocialAccount({"Facebook", "Facebook", {kFacebookHost}, {"accessToken"}}) {}

void FacebookAccount::beginSignIn() { askFor({{"accessToken", tr("Access token")}}); }

void FacebookAccount::post(const QByteArray& png, const QString& message, UploadDone done) {
  auto parts = textParts({{"access_token", getAuthValueForKey("accessToken")}});
  if (!message.isEmpty()) parts += textParts({{"message", message}});
  parts.append({"source", png, "image/png", "Quillora.png"});
  send(multipartPost(addressAt(kFacebookHost, "/me/photos"), parts),
       [this, done](const HttpReply& reply) { done(failureOf(reply)); });
}
