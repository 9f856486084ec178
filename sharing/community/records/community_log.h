#pragma once
// What the community asks its database and hears from it: QT_LOGGING_RULES="quillora.community=true" shows it.

#include <QLoggingCategory>

#include "services/cloud/record.h"

Q_DECLARE_LOGGING_CATEGORY(communityLog)

// Logs how a request ended, and how long it took if its start is given (loop time). True: without an error.
bool completionBlockForOperation(const char* operation, const Failure& error, bool hasCursor = false,
                                 std::optional<double> startedAt = {});

inline void logFailure(const char* what, const Failure& failure) {
  if (failure && !mayNeedPassword(failure)) qWarning("%s%s", what, failure->text.c_str());
}
