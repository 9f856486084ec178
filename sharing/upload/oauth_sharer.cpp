#include "sharing/upload/oauth_sharer.h"

#include "services/app.h"
#include "services/settings.h"

namespace {

OAuthToken tokenOf(const FormValues& answer) {
  return {valueOf(answer, "oauth_token"), valueOf(answer, "oauth_token_secret")};
}

HttpRequest tokenRequest(const QUrl& address, const OAuthSignature& signature) {
  const HttpHeaders headers{{"Content-Type", "application/x-www-form-urlencoded"}};
  return signedWith(signature, {address, "POST", headers});
}

// Nothing, if the answer is no token.
FormValues tokenIn(const HttpReply& reply) {
  const FormValues answer = formDecoded(reply.body);
  const OAuthToken token = tokenOf(answer);
  return reply.ok() && !token.key.isEmpty() && !token.secret.isEmpty() ? answer : FormValues();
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

QUrl OAuthSharer::authorizeURL() const {
  return addressAt(setting("host"), dialect_.oauthPath + "/authorize",
                   FormValues{{"oauth_token", requestToken_.key}} + dialect_.consent);
}

QUrl OAuthSharer::authorizeCallbackURL() const { return settings().address(setting("callback")); }

void OAuthSharer::sendSigned(HttpRequest request, const FormValues& signedParts, Transfer::Done done) {
  send(signedWith({.consumer = consumer(), .token = accessToken(), .body = signedParts}, std::move(request)),
       std::move(done));
}

void OAuthSharer::beginSignIn() {
  const FormValues callback{{"oauth_callback", authorizeCallbackURL().toString()}};
  sendForSignIn(tokenRequest(requestURL(), {.consumer = consumer(), .protocol = callback}),
                [this](const HttpReply& ticket) { tokenRequestTicketDidFinish(ticket); });
}

void OAuthSharer::tokenRequestTicketDidFinish(const HttpReply& ticket) {
  requestToken_ = tokenOf(tokenIn(ticket));
  if (!requestToken_.key.isEmpty()) return tokenAuthorize();
  warnOfAuthentFailureWithError(error(tr("Connection to %1 failed\nPlease try again later.").arg(title())));
}

void OAuthSharer::tokenAuthorize() { make<QuilloraSharingAuthViewController>(title(), authorizeURL(), this)->show(); }

void OAuthSharer::tokenAuthorizeViewDidFinishWithSuccess(bool success, const CallbackValues& queryParams,
                                                         const QString& reason) {
  if (!success) return warnOfAuthentFailureWithError(error(reason));
  const auto value = [&](const char* name) { return QUrl::fromPercentEncoding(queryParams.value(name).toUtf8()); };
  verifier_ = value("oauth_verifier");
  if (queryParams.contains("oauth_problem") || value("oauth_token") != requestToken_.key || verifier_.isEmpty())
    return warnOfAuthentFailureWithError(signInFailed());
  tokenAccess();
}

void OAuthSharer::tokenAccess(bool refresh) {
  const HttpRequest request =
      tokenRequest(accessURL(), {.consumer = consumer(),
                                 .token = refresh ? accessToken() : std::exchange(requestToken_, {}),
                                 .protocol = {{"oauth_verifier", verifier_}}});
  const auto answered = [this](const HttpReply& ticket) { tokenAccessTicketDidFinish(ticket); };
  if (refresh)
    send(request, answered);
  else
    sendForSignIn(request, answered);
}

void OAuthSharer::tokenAccessTicketDidFinish(const HttpReply& ticket) {
  const FormValues answer = tokenIn(ticket);
  if (answer.isEmpty()) return warnOfAuthentFailureWithError(signInFailed());
  storeAccessToken(answer);
  warnOfAuthentSuccess();
}

void OAuthSharer::storeAccessToken(const FormValues& answer) {
  setAuthValue(tokenOf(answer).key, "accessKey");
  setAuthValue(tokenOf(answer).secret, "accessSecret");
  setAuthValue(valueOf(answer, "oauth_session_handle"), "session");
}
