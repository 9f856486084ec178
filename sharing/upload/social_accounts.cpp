#include "sharing/upload/social_accounts.h"

#include <QJsonDocument>
#include <QLoggingCategory>

#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/settings.h"
#include "sharing/upload/oauth_signature.h"

namespace {
Q_LOGGING_CATEGORY(log, "quillora.accounts", QtInfoMsg)

constexpr const char *kTwitterHost = "twitter/upload_host", *kTwitterKey = "twitter/consumer_key",
                     *kTwitterSecret = "twitter/consumer_secret", *kFacebookHost = "facebook/graph_host";
}  // namespace

void SocialAccount::askFor(const QList<Field>& fields) {
  const auto question =
      make<QuilloraAlertView>(title(), tr("Enter the access token of your account. It is kept in your keyring."));
  for (const Field& field : fields) question->field(field.placeholder, true);
  question->button(tr("Cancel"), QuilloraAlertView::CancelButton).button(tr("OK"));
  question->completion = [this, fields](QuilloraAlertView& alert, int button) {
    if (button != 1) {
      qCDebug(log, "No account");
      return warnOfAuthentFailureWithError({});
    }
    for (int i = 0; i < fields.size(); ++i) setAuthValue(alert.fieldText(i).trimmed(), fields[i].key);
    if (!authentIsNeeded()) return warnOfAuthentSuccess();
    logout();
    qCDebug(log, "Not granted: %s", signInFailed().text.c_str());
    warnOfAuthentFailureWithError(signInFailed());
  };
  question->show();
}

// Of the answer only its status is logged: it may repeat the token.
Transfer::Done SocialAccount::reporting(const UploadDone& done) const {
  return [this, done](const HttpReply& reply) {
    if (reply.ok()) qCDebug(log, "Image sent!\n%s\n%d", qPrintable(title()), reply.status);
    done(failureOf(reply));
  };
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
  const HttpRequest request = multipartPost(addressAt(kTwitterHost, "/1/statuses/update_with_media.json"),
                                            {{"media[]", png, "image/png", "Image.png"}, {"status", message.toUtf8()}});
  send(signedWith(signature, request), reporting(done));
}

FacebookAccount::FacebookAccount() : SocialAccount({"Facebook", "Facebook", {kFacebookHost}, {"accessToken"}}) {}

void FacebookAccount::beginSignIn() { askFor({{"accessToken", tr("Access token")}}); }

void FacebookAccount::post(const QByteArray& png, const QString& message, UploadDone done) {
  auto parts = textParts({{"access_token", getAuthValueForKey("accessToken")}});
  if (!message.isEmpty()) parts += textParts({{"message", message}});
  parts.append({"source", png, "image/png", "Quillora.png"});
  send(multipartPost(addressAt(kFacebookHost, "/me/photos"), parts), [this, done = reporting(done)](const auto& reply) {
    constexpr int kInvalidToken = 190;  // it comes with status 400
    if (QJsonDocument::fromJson(reply.body)["error"]["code"].toInt() == kInvalidToken) logout();
    done(reply);
  });
}
