#include "services/analytics/log_config.h"

#include <QRegularExpression>
#include <cstdio>
#include <mutex>

#include "services/analytics/slack_message.h"
#include "services/loop.h"

namespace {

using Level = KWLogConfig::KWLogLevel;

constexpr const char* kRawValues[] = {
    "silent", "logs", "slackVerbose", "slackErrors", "slackWarningsErrors", "slackAnalyticsEvents"};
constexpr const char* kCircles[] = {"🟡", "🟠", "🔴", "🟣"};

struct Configuration {
  std::mutex mutex;
  KWSlackType slackType = KWSlackType::Logs;
  QString identifier = "UNK";
};

Configuration& configuration() {  // not the app's: workers read it
  static Configuration shared;
  return shared;
}

bool isPosted(KWSlackType type, Level level) {
  switch (type) {
    case KWSlackType::SlackVerbose:
      return true;
    case KWSlackType::SlackErrors:
      return level == Level::Error;
    case KWSlackType::SlackWarningsErrors:
      return level == Level::Error || level == Level::Warning;
    case KWSlackType::SlackAnalyticsEvents:
      return level == Level::AnalyticsEvent;
    default:
      return false;
  }
}

// Tokens travel in the query and the fragment of an address.
QString withoutQueries(QString text) {
  static const QRegularExpression query(R"((://[^\s?#]*)[?#]\S*)");
  return text.replace(query, R"(\1)");
}

}  // namespace

QString rawValue(KWSlackType type) { return kRawValues[int(type)]; }

std::optional<KWSlackType> slackTypeFromRawValue(const QString& text) {
  for (size_t i = 0; i < std::size(kRawValues); ++i)
    if (text == kRawValues[i]) return KWSlackType(i);
  return {};
}

KWSlackType slackTypeFromRemoteValue(const QString& text) {
  return slackTypeFromRawValue(text).value_or(KWSlackType::Logs);
}

void KWLogConfig::configure(KWSlackType slackType, const QString& identifier) {
  const std::lock_guard lock(configuration().mutex);
  configuration().slackType = slackType;
  configuration().identifier = identifier;
}

KWSlackType KWLogConfig::slackType() {
  const std::lock_guard lock(configuration().mutex);
  return configuration().slackType;
}

QString KWLogConfig::identifier() {
  const std::lock_guard lock(configuration().mutex);
  return configuration().identifier;
}

void KWLogConfig::log(const QString& message, const QString& function, int line) {
  dispatch(message, function, line, Level::Log);
}

void KWLogConfig::warning(const QString& message, const QString& function, int line) {
  dispatch(message, function, line, Level::Warning);
}

void KWLogConfig::analyticsEvent(const QString& message, const QString& function, int line) {
  dispatch(message, function, line, Level::AnalyticsEvent);
}

void KWLogConfig::error(const QString& message, const QString& function, int line) {
  dispatch(message, function, line, Level::Error);
}

void KWLogConfig::error(const QString& message, const std::optional<Error>& error, const QString& function, int line) {
  const QString text = error ? QString::fromStdString(error->text) : QString();
  const QString facts =
      error ? QString("Error(%1, %2)").arg(QString::fromStdString(error->domain), QString::number(error->code)) : "nil";
  dispatch(message + ": " + text + " \n\n " + facts + " \n\n", function, line, Level::Error);
}

void KWLogConfig::dispatch(const QString& message, const QString& function, int line, Level level) {
  const KWSlackType type = slackType();
  if (type == KWSlackType::Silent || type == KWSlackType::Logs) return;
  const QString text = QString("### %1 - %2 - in %3 at %4")
                           .arg(kCircles[int(level)], withoutQueries(message), function, QString::number(line));
  std::puts(qUtf8Printable(text));
  if (isPosted(type, level)) loop().post([text] { SlackMessage::shared().send(text, identifier()); });
}
