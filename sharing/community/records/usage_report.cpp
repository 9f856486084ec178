#include "sharing/community/records/usage_report.h"

#include "services/loop.h"
#include "services/plist.h"
#include "sharing/community/records/helper_base.h"

namespace CloudKitAnalytics {
namespace {

// Keys that begin with "IMG_" are the settings of drawings in the old format.
QVariantMap only(QVariantMap map, const QStringList& keys) {
  map.removeIf([&](const auto& entry) { return !keys.contains(entry.key()) && !entry.key().startsWith("IMG_"); });
  return map;
}

}  // namespace

QVariantMap withListedKeysOnly(const QVariantMap& report) {
  QVariantMap listed = only(report, {"structureBefore", "structureAfter", "systemName", "systemVersion", "appName",
                                     "appVersion", "userDefaults"});
  if (listed.contains("userDefaults")) {
    listed["userDefaults"] =
        only(listed["userDefaults"].toMap(),
             {"DrawingPimmLoadedFolderIndex", "QuilloraDrawingsFolderSortingOrder",
              "QuilloraDrawingsFolderUseICloudAsDefaultFolder", "QuilloraInfoEnableColoringBooks", "sessionCount"});
  }
  return listed;
}

void shareAnalyticsReportOnCloudkit(const QVariantMap& report, const QString& appName, double appVersion,
                                    double systemVersion, Completion done) {
  RecordDatabase& database = RecordDatabase::shared();
  const QByteArray file = writePlist(withListedKeysOnly(report));
  if (!database.isServer() || file.isEmpty())
    return loop().post([done] { done(recordError(RecordError::ServiceUnavailable, "No report is sent.")); });
  Record record = Record::create("Analytics");
  record.setAsset("report", file);
  record.set("appName", appName);
  record.set("appVersion", appVersion);
  record.set("systemVersion", systemVersion);
  database.save(nullptr, record, [done](Record stored, Failure failure) {
    if (failure)
      logFailure("🔴 an error occured while uploading analytics report on CloudKit: ", failure);
    else
      qCDebug(communityLog, "✅ analytics successfully uploaded on CloudKit: %s", qPrintable(stored.id));
    done(failure);
  });
}

void sendAnalyticsToCloudKit(const QVariantMap& report) {
  auto number = [&](const char* key) { return report[key].toString().section('.', 0, 1).toDouble(); };
  shareAnalyticsReportOnCloudkit(report, report["appName"].toString(), number("appVersion"), number("systemVersion"),
                                 [](Failure) {});
}

}  // namespace CloudKitAnalytics
