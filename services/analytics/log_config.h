#pragma once
// Lines for whoever looks after an installation from afar. In the mode that the program starts in they go nowhere;
// the remote configuration can have them printed, and posted to a chat. Our own diagnostics use qWarning().
// Safe on any thread, while there is an app.

#include <QString>
#include <optional>
#include <source_location>

#include "services/base.h"

enum class KWSlackType { Silent, Logs, SlackVerbose, SlackErrors, SlackWarningsErrors, SlackAnalyticsEvents };
QString rawValue(KWSlackType type);
std::optional<KWSlackType> slackTypeFromRawValue(const QString& text);
KWSlackType slackTypeFromRemoteValue(const QString& text);  // what it doesn't know switches nothing on

class KWLogConfig {
 public:
  enum class KWLogLevel { Log, Warning, Error, AnalyticsEvent };
  using Line = std::source_location;

  static void configure(KWSlackType slackType, const QString& identifier);
  static KWSlackType slackType();
  static QString identifier();

  static void log(const QString& message, const QString& function, int line = int(Line::current().line()));
  static void warning(const QString& message, const QString& function, int line = int(Line::current().line()));
  static void analyticsEvent(const QString& message, const QString& function, int line = int(Line::current().line()));
  static void error(const QString& message, const QString& function, int line = int(Line::current().line()));
  static void error(const QString& message, const std::optional<Error>& error, const QString& function,
                    int line = int(Line::current().line()));

 private:
  static void dispatch(const QString& message, const QString& function, int line, KWLogLevel level);
};
