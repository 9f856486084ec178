#include "sharing/upload/oauth_sharer.h"

#include "services/app.h"
#include "services/settings.h"

namespace {

OAuthToken tokenOf(const FormValues& answer) {
  return {valueOf(answer, "oauth_token"), valueOf(answer, "oauth_token_secret")};
}

QStringList settingsOf(const QString& title, const QString& secondHost) {
  const QString group = title.toLower();
  return {group + "/host", secondHost, group + "/consumer_key", group + "/consumer_secret", group + "/callback"};
}

}  // namespace

OAuthSharer::OAuthSharer(Dialect dialect)
    : QuilloraSharing({dialect.network,
                       dialect.network,
                       settingsOf(dialect.network, dialect.secondHost),
                       {"accessKey", "accessSecret"},
                       {"session"}}),
      dialect_(std::move(dialect)) {}

OAuthToken OAuthSharer::consumer() const {
  return {settings().text(setting("consumer_key")), settings().text(setting("consumer_secret"))};
}

QUrl OAuthSharer::authorizeCallbackURL() const { return settings().address(setting("callback")); }

void OAuthSharer::sendSigned(HttpRequest request, const FormValues& signedParts, Transfer::Done done) {
  const OAuthToken access{getAuthValueForKey("accessKey"), getAuthValueForKey("accessSecret")};
  send(signedWith({.consumer = consumer(), .token = access, .body = signedParts}, std::move(request)), std::move(done));
}

void OAuthSharer::askForToken(const QString& step, const OAuthSignature& signature,
                              std::function<void(const FormValues&)> done) {
  const HttpRequest request{addressAt(setting("host"), dialect_.oauthPath + step),
                            "POST",
                            {{"Content-Type", "application/x-www-form-urlencoded"}},
                            formEncoded(signature.body)};
  sendForSignIn(signedWith(signature, request), [done](const HttpReply& reply) {
    const FormValues answer = formDecoded(reply.body);
    const OAuthToken token = tokenOf(answer);
    done(reply.ok() && !token.key.isEmpty() && !token.secret.isEmpty() ? answer : FormValues());
  });
}

void OAuthSharer::beginSignIn() {
  OAuthSignature signature{consumer()};
  if (dialect_.usesHeader) signature.protocol = {{"oauth_callback", authorizeCallbackURL().toString()}};
  askForToken("/request_token", signature, [this](const FormValues& answer) {
    requestToken_ = tokenOf(answer);
    if (!answer.isEmpty()) return tokenAuthorize();
    warnOfAuthentFailureWithError(error(tr("Connection to %1 failed\nPlease try again later.").arg(title())));
  });
}

void OAuthSharer::tokenAuthorize() {
  const FormValues query = FormValues{{"oauth_token", requestToken_.key}} + dialect_.consent;
  const QUrl page = addressAt(setting("host"), dialect_.oauthPath + "/authorize", query);
  make<QuilloraSharingAuthViewController>(title(), page, this)->show();
}

void OAuthSharer::tokenAuthorizeViewDidFinish(const CallbackValues& values) {
  const auto value = [&](const char* name) { return QUrl::fromPercentEncoding(values.value(name).toUtf8()); };
  if (values.contains("oauth_problem") || value("oauth_token") != requestToken_.key ||
      value("oauth_verifier").isEmpty())
    return warnOfAuthentFailureWithError(wrongPassword());
  tokenAccess(value("oauth_verifier"));
}

void OAuthSharer::tokenAccess(const QString& verifier) {
  OAuthSignature signature{consumer(), std::exchange(requestToken_, {})};
  (dialect_.usesHeader ? signature.protocol : signature.body) = {{"oauth_verifier", verifier}};
  askForToken("/access_token", signature, [this](const FormValues& answer) {
    if (answer.isEmpty()) return warnOfAuthentFailureWithError(wrongPassword());
    setAuthValue(tokenOf(answer).key, "accessKey");
    setAuthValue(tokenOf(answer).secret, "accessSecret");
    setAuthValue(valueOf(answer, "oauth_session_handle"), "session");
    warnOfAuthentSuccess();
  });
}
