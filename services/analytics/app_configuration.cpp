#include "services/analytics/app_configuration.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "services/analytics/log_config.h"
#include "services/app.h"
#include "services/network/addresses.h"
#include "services/network/network.h"
#include "services/settings.h"

namespace {

constexpr double kTimeout = 4;  // seconds
constexpr qint64 kSizeLimit = 64 << 10, kStandardAdMultiple = 7;

// Each answers whether the value is absent or of the field's type.
bool isAbsent(const QJsonValue& value) { return value.isUndefined() || value.isNull(); }

bool read(const QJsonValue& value, std::optional<QString>& field) {
  if (value.isString()) field = value.toString();
  return field || isAbsent(value);
}

bool read(const QJsonValue& value, std::optional<bool>& field) {
  if (value.isBool()) field = value.toBool();
  return field || isAbsent(value);
}

bool read(const QJsonValue& value, std::optional<qint64>& field) {
  if (value.toInteger(0) == value.toInteger(1)) field = value.toInteger();  // otherwise they are the fallbacks
  return field || isAbsent(value);
}

std::optional<AppConfiguration> configurationOf(const HttpReply& reply) {
  if (!reply.error && reply.status == 404) return {};  // there is no such document
  if (!reply.ok()) {
    const Error status{"HTTP", reply.status, "Status " + std::to_string(reply.status)};
    KWLogConfig::error("Error getting app configuration", reply.error.value_or(status), "getConfiguration");
    return {};
  }
  return decode<AppConfiguration>(reply.body);
}

}  // namespace

template <>
std::optional<AppConfiguration> decode(const QByteArray& document) {
  const QJsonDocument json = QJsonDocument::fromJson(document);
  AppConfiguration result;
  if (json.isObject() && read(json["logsType"], result.logsType) &&
      read(json["hideTestLabels"], result.hideTestLabels) && read(json["ratingMultiple"], result.ratingMultiple) &&
      read(json["leaveReviewMultiple"], result.leaveReviewMultiple) &&
      read(json["quilloraAdMutiple"], result.quilloraAdMutiple))
    return result;
  KWLogConfig::error("Error decoding object for type AppConfiguration", "decode");
  return {};
}

bool isMultiple(qint64 n, qint64 m) { return m == 0 ? n == 0 : m == -1 || n % m == 0; }

QString FM::AppConfig::documentId() { return settings().text("configuration/document"); }

void FM::getConfiguration(const QString& documentId, Done done) {
  if (documentId.isEmpty() || !settings().isSet("configuration/server")) return done({});
  const QUrl address = addressBelow(settings().address("configuration/server"), "/AppConfig/" + documentId);
  network().send({.address = address, .timeout = kTimeout, .sizeLimit = kSizeLimit},
                 [done = std::move(done)](const HttpReply& reply) { done(configurationOf(reply)); });
}

ConfigurationManager& ConfigurationManager::shared() { return app().shared<ConfigurationManager>(); }

void ConfigurationManager::get(bool forceRefresh, Done done) {
  if (configuration_ && !forceRefresh) return done(configuration_);
  FM::getConfiguration(FM::AppConfig::documentId(),
                       [this, done = std::move(done)](const std::optional<AppConfiguration>& configuration) {
                         configuration_ = configuration;
                         done(configuration_);
                       });
}

qint64 ConfigurationManager::quilloraAdMultiple() const {
  return configuration_.value_or(AppConfiguration()).quilloraAdMutiple.value_or(kStandardAdMultiple);
}
