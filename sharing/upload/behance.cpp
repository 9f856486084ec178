#include "sharing/upload/behance.h"

#include <QJsonDocument>
#include <QRandomGenerator>

#include "services/app.h"
#include "services/settings.h"
#include "sharing/upload/forms.h"

namespace {

constexpr const char *kHost = "behance/host", *kClient = "behance/client_id", *kSecret = "behance/client_secret",
                     *kCallback = "behance/callback";

QString unguessable() {
  QRandomGenerator& source = *QRandomGenerator::system();
  return QString::number(source.generate64(), 16) + QString::number(source.generate64(), 16);
}

}  // namespace

// It has no name in the keyring, and its entry is known by that.
QuilloraSharingBehance::QuilloraSharingBehance()
    : QuilloraSharing({"Behance", "(null)", {kHost, kClient, kSecret, kCallback}, {"accessToken"}}) {}

QUrl QuilloraSharingBehance::authorizeCallbackURL() const { return settings().address(kCallback); }

Error QuilloraSharingBehance::notAuthorized() const { return error(tr("There was an error while authorizing")); }

void QuilloraSharingBehance::beginSignIn() {
  state_ = unguessable();
  const FormValues query{{"client_id", settings().text(kClient)},
                         {"redirect_uri", settings().text(kCallback)},
                         {"scope", "wip_write"},
                         {"state", state_}};
  make<QuilloraSharingAuthViewController>(title(), addressAt(kHost, "/v2/oauth/authenticate", query), this)->show();
}

void QuilloraSharingBehance::tokenAuthorizeViewDidFinishWithSuccess(bool success, const CallbackValues& queryParams,
                                                                    const QString& reason) {
  if (!success) return warnOfAuthentFailureWithError(error(reason));
  if (queryParams.value("state") != state_ || queryParams.value("code").isEmpty())
    return warnOfAuthentFailureWithError(notAuthorized());
  requestAccessToken(queryParams["code"]);
}

void QuilloraSharingBehance::requestAccessToken(const QString& code) {
  const HttpHeaders headers{{"client_id", settings().text(kClient).toUtf8()},
                            {"client_secret", settings().text(kSecret).toUtf8()},
                            {"code", code.toUtf8()},
                            {"redirect_uri", settings().text(kCallback).toUtf8()},
                            {"grant_type", "authorization_code"}};
  sendForSignIn({addressAt(kHost, "/v2/oauth/token"), "POST", headers}, [this](const HttpReply& reply) {
    const QString token = QJsonDocument::fromJson(reply.body)["access_token"].toString();
    if (!reply.ok() || token.isEmpty()) return warnOfAuthentFailureWithError(reply.error.value_or(notAuthorized()));
    setAuthValue(token, "accessToken");
    warnOfAuthentSuccess();
  });
}

void QuilloraSharingBehance::uploadImage(const Post& post, UploadDone done) {
  auto parts = textParts({{"title", post.title},
                          {"description", post.description},
                          {"tags", post.tags},
                          {"privacy", post.isPrivate ? "private" : "public"}});
  parts.prepend({"image", post.png, "application/octet-stream"});
  const FormValues query{{"access_token", getAuthValueForKey("accessToken")}};
  send(multipartPost(addressAt(kHost, "/v2/wips", query), parts), [this, done](const HttpReply& reply) {
    if (reply.ok() || reply.error) return done(reply.bodyHasLeft ? failureOf(reply) : reply.error);
    done(Error{"BehancePostError", reply.status, failureOf(reply)->text});
  });
}
