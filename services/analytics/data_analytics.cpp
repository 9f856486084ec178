#include "services/analytics/data_analytics.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QUuid>

#include "services/analytics/log_config.h"
#include "services/app.h"
#include "services/bundle_info.h"
#include "services/network/network.h"
#include "services/secrets/secrets.h"
#include "services/settings.h"

namespace {

const QString kService = "analytics";
const QString kKeychainID = "keychainID", kFirstDate = "firstInstallDate", kDidCheck = "didCheckIfHadPreviousVersion";
const QString kUserDefaultsID = "userDefaultsID";

QString kept(const QString& name) { return secrets().known(kService, name); }

void keep(const QString& name, const QString& value) {
  if (KWDataAnalytics::isEnabled() && value != kept(name)) secrets().write(kService, name, value);
}

void readInTurn(QStringList names, std::function<void()> done) {
  if (names.isEmpty()) return done();
  const QString name = names.takeFirst();
  secrets().read(kService, name, [names, done = std::move(done)](const QString&) { readInTurn(names, done); });
}

}  // namespace

KWDataAnalytics& KWDataAnalytics::shared() { return app().shared<KWDataAnalytics>(); }
bool KWDataAnalytics::isEnabled() { return settings().isSet("analytics/address"); }

void KWDataAnalytics::sendEvent(const QString& name, const QVariantMap& parameters, bool removingDefault) {
  if (!isEnabled()) return;
  QVariantMap all;
  if (!removingDefault)
    all = {{"version", versionNumber(app().bundle)}, {"device", app().device.isPhone() ? "phone" : "tablet"}};
  all.insert(parameters);
  KWLogConfig::analyticsEvent(name, "sendEvent");
  // Only the keyring knows who this is, if the application's folders are new.
  secrets().read(kService, kKeychainID, [this, name, all](const QString&) { post(name, all); });
}

void KWDataAnalytics::post(const QString& name, const QVariantMap& parameters) {
  const QJsonObject event{{"event", name},
                          {"user", userID()},
                          {"properties", QJsonObject::fromVariantMap(userProperties_)},
                          {"parameters", QJsonObject::fromVariantMap(parameters)}};
  network().send({.address = settings().address("analytics/address"),
                  .method = "POST",
                  .headers = {{"Content-Type", "application/json"}},
                  .body = QJsonDocument(event).toJson(QJsonDocument::Compact),
                  .sizeLimit = 4096},
                 [](const HttpReply&) {});  // a lost event isn't worth a word
}

void KWDataAnalytics::readKeychain(std::function<void()> done) {
  readInTurn(isEnabled() ? QStringList{kKeychainID, kFirstDate, kDidCheck} : QStringList(), std::move(done));
}

QString KWDataAnalytics::keychainID() const { return kept(kKeychainID); }
bool KWDataAnalytics::didCheckIfHadPreviousVersion() const { return kept(kDidCheck) == "true"; }
void KWDataAnalytics::setDidCheckIfHadPreviousVersion() { keep(kDidCheck, "true"); }

QString KWDataAnalytics::userID() {
  if (!keychainID().isEmpty()) return keychainID();
  if (app().defaults.stringForKey(kUserDefaultsID).isEmpty())
    app().defaults.set(kUserDefaultsID, QUuid::createUuid().toString(QUuid::WithoutBraces));
  return app().defaults.stringForKey(kUserDefaultsID);
}

InstallInfo KWDataAnalytics::installInfo() {
  const bool ranHere = app().defaults.value(kFirstDate).isValid(), isKnown = !keychainID().isEmpty();
  QString date = isKnown ? kept(kFirstDate) : app().defaults.stringForKey(kFirstDate);
  if (date.isEmpty()) date = QDateTime::currentDateTimeUtc().toString(Qt::ISODate);
  app().defaults.set(kFirstDate, date);
  keep(kKeychainID, userID());
  keep(kFirstDate, date);
  const auto newState = isKnown ? InstallInfo::Reinstall : InstallInfo::FirstInstall;
  return {ranHere ? InstallInfo::Installed : newState, QDateTime::fromString(date, Qt::ISODate)};
}

void KWDataAnalytics::resetIdentity() {
  app().defaults.remove(kUserDefaultsID);
  keep(kKeychainID, {});
  keep(kFirstDate, {});
}
