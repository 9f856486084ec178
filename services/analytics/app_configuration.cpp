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

bool decode(const QJsonValue& value, std::optional<QString>& field) {
  if (value.isString()) field = value.toString();
  return field || isAbsent(value);
}

bool decode(const QJsonValue& value, std::optional<bool>& field) {
  if (value.isBool()) field = value.toBool();
  return field || isAbsent(value);
}

bool decode(const QJsonValue& value, std::optional<qint64>& field) {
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
  const auto configuration = decodeConfiguration(reply.body);
  if (!configuration) KWLogConfig::error("Error decoding object for type AppConfiguration", "decode");
  return configuration;
}

}  // namespace

std::optional<AppConfiguration> decodeConfiguration(const QByteArray& json) {
  const QJsonDocument document = QJsonDocument::fromJson(json);
  AppConfiguration result;
  const bool isSound = document.isObject() && decode(document["logsType"], result.logsType) &&
                       decode(document["hideTestLabels"], result.hideTestLabels) &&
                       decode(document["ratingMultiple"], result.ratingMultiple) &&
                       decode(document["leaveReviewMultiple"], result.leaveReviewMultiple) &&
                       decode(document["quilloraAdMutiple"], result.quilloraAdMutiple);
  return isSound ? std::optional(result) : std::nullopt;
}

bool isMultiple(qint64 n, qint64 m) { return m == 0 ? n == 0 : m == -1 || n % m == 0; }

ConfigurationManager& ConfigurationManager::shared() { return app().shared<ConfigurationManager>(); }

void ConfigurationManager::get(bool forceRefresh, Done done) {
  if (configuration_ && !forceRefresh) return done(configuration_);
  const QString documentId = settings().text("configuration/document");
  if (documentId.isEmpty() || !settings().isSet("configuration/server")) return done({});
  const QUrl address = addressBelow(settings().address("configuration/server"), "/AppConfig/" + documentId);
  network().send({.address = address, .timeout = kTimeout, .sizeLimit = kSizeLimit},
                 [this, done = std::move(done)](const HttpReply& reply) {
                   configuration_ = configurationOf(reply);
                   done(configuration_);
                 });
}

qint64 ConfigurationManager::quilloraAdMultiple() const {
  return configuration_.value_or(AppConfiguration()).quilloraAdMutiple.value_or(kStandardAdMultiple);
}
