#include "sharing/community/records/community_log.h"

#include "services/loop.h"

Q_LOGGING_CATEGORY(communityLog, "quillora.community", QtWarningMsg)

bool completionBlockForOperation(const char* operation, const Failure& error, bool hasCursor,
                                 std::optional<double> startedAt) {
  if (error)
    logFailure("error--------", error);
  else
    qCDebug(communityLog, "%s", hasCursor ? "cursor-------" : "end");
  if (startedAt) qCDebug(communityLog, "Finish %s in %f ms", operation, (loop().now() - *startedAt) * 1000);
  return !error;
}
