#include "sharing/upload/sharer.h"

#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/network/addresses.h"
#include "services/secrets/secrets.h"
#include "services/settings.h"

bool QuilloraSharing::isSetUp() const {
  return std::ranges::all_of(description_.settings, [](const QString& key) { return settings().isSet(key); });
}

void QuilloraSharing::readCredentials(std::function<void()> done) {
  read(description_.required + description_.optional, std::move(done));
}

void QuilloraSharing::read(QStringList keys, std::function<void()> done) {
  if (keys.isEmpty()) return done();
  const QString key = keys.takeFirst();
  secrets().read(service(), key, [this, keys, done](const QString&) { read(keys, done); });
}

bool QuilloraSharing::authentIsNeeded() const {
  return std::ranges::any_of(description_.required,
                             [this](const QString& key) { return getAuthValueForKey(key).isEmpty(); });
}

void QuilloraSharing::authentWithSuccess(std::function<void()> success, Failed failure) {
  authentSuccessBlock_ = std::move(success);
  const Failed earlier = std::exchange(authentFailureBlock_, std::move(failure));
  if (earlier)
    earlier({});
  else
    beginSignIn();
}

void QuilloraSharing::warnOfAuthentSuccess() {
  authentFailureBlock_ = {};
  if (authentSuccessBlock_) std::exchange(authentSuccessBlock_, {})();
}

void QuilloraSharing::warnOfAuthentFailureWithError(std::optional<Error> error) {
  authentSuccessBlock_ = {};
  if (authentFailureBlock_) std::exchange(authentFailureBlock_, {})(std::move(error));
}

void QuilloraSharing::logout() {
  for (const QString& key : description_.required + description_.optional) removeAuthValueForKey(key);
}

QString QuilloraSharing::getAuthValueForKey(const QString& key) const { return secrets().known(service(), key); }

void QuilloraSharing::setAuthValue(const QString& value, const QString& key) { secrets().write(service(), key, value); }

Error QuilloraSharing::error(const QString& text) const {
  return {"Sharing" + title().toStdString(), 1, text.toStdString()};
}

Error QuilloraSharing::wrongPassword() const { return error(tr("Name and Password are incorect\nPlease try again.")); }

Error QuilloraSharing::signInFailed() const {
  return error(tr("The sign-in to %1 failed.\nPlease try again.").arg(title()));
}

// Whose sign-in was refused has been signed out by now, and can do something about it.
Error QuilloraSharing::uploadFailed() const {
  if (authentIsNeeded()) return signInFailed();
  return error(tr("The upload to %1 failed\nPlease try again later.").arg(title()));
}

std::optional<Error> QuilloraSharing::failureOf(const HttpReply& upload) const {
  constexpr int kBadGateway = 502, kGatewayTimeout = 504;  // the answer was lost further on
  if (upload.ok()) return {};
  const bool isUnanswered = upload.error || upload.status == kBadGateway || upload.status == kGatewayTimeout;
  if (isUnanswered && upload.bodyHasLeft) return error(tr("It may have arrived. Look before you send it again."));
  return uploadFailed();
}

QUrl QuilloraSharing::addressAt(const QString& hostSetting, const QString& path, const FormValues& query) {
  return addressBelow(settings().address(hostSetting), path, query);
}

Weak<Transfer> QuilloraSharing::send(HttpRequest request, Transfer::Done done) {
  constexpr int kUnauthorized = 401;
  request.isSentOnce = request.method == "POST";
  request.sizeLimit = 1 << 20;  // some of it is kept among the user defaults
  return network().send(std::move(request), [this, done = std::move(done)](const HttpReply& reply) {
    if (reply.status == kUnauthorized) logout();
    done(reply);
  });
}

void QuilloraSharing::sendForSignIn(HttpRequest request, Transfer::Done done) {
  displayActivity(tr("Authenticating..."));
  const Weak<Transfer> transfer = send(std::move(request), [this, done](const HttpReply& reply) {
    const bool isCancelled = !activity_->isShown();
    hideActivityIndicator();
    if (isCancelled)
      warnOfAuthentFailureWithError({});
    else
      done(reply);
  });
  activity_->completion = [transfer](QuilloraAlertView&, int) {
    if (transfer) transfer->cancel();
  };
}

// It also keeps the user from opening another drawing, which would be shared in place of the one they meant.
void QuilloraSharing::displayActivity(const QString& text) {
  activity_ = make<QuilloraAlertView>(title(), text);
  activity_->button(tr("Cancel"), QuilloraAlertView::CancelButton).show();
}

void QuilloraSharing::hideActivityIndicator() { std::exchange(activity_, {})->dismiss(); }
