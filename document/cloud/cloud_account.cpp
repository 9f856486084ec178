#include "document/cloud/cloud_account.h"

#include <QLoggingCategory>

#include "document/cloud/cloud_drive.h"
#include "document/folders/folder_names.h"
#include "services/app.h"
#include "services/cloud/record_database.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.cloud", QtInfoMsg)

const char* const kRecordType = "Private";
const char* const kDevices = "cloudDevices";

void logFailure(const QString& token, const Error& error) {
  if (!mayNeedPassword(error))
    qInfo("Error while fetching record with ID #%s: %s", qPrintable(token), error.text.c_str());
}

void withToken(std::function<void(const QString&)> then) {
  RecordDatabase::shared().fetchUserRecordID(&cloudDrive(), [then](const QString& token, Failure failure) {
    if (failure) return logFailure(token, *failure);
    app().defaults.set("CKRecordID", token);
    then(token);
  });
}

void validateICloud() {
  cloudDrive().setUsed(true);
  cloudDrive().look([] { app().notices.post({kCloudStateNotification}); });
}

}  // namespace

void checkCloudAccount() {
  if (!cloudDrive().isSignedIn()) return;
  // A choice that the user has made here holds over a list that may not have heard of it.
  if (app().defaults.value(kUseCloudKey).isValid()) return setRemoteCloudSync(cloudDrive().isICloudSyncOn());
  withToken([](const QString& token) {
    RecordDatabase::shared().fetch(&cloudDrive(), kRecordType, token, {}, [token](const Record& own, Failure failure) {
      if (failure) return logFailure(token, *failure);
      if (own.list(kDevices).contains(deviceName())) validateICloud();
    });
  });
}

void setRemoteCloudSync(bool listed) {
  withToken([listed](const QString& token) {
    const auto change = [listed, name = deviceName()](Record& own) {
      QStringList devices = own.list(kDevices);
      if (devices.contains(name) == listed) return;
      devices.removeAll(name);
      if (listed) devices << name;
      own.set(kDevices, devices);
    };
    RecordDatabase::shared().update(&cloudDrive(), kRecordType, token, change, [token](const Record&, Failure failure) {
      if (failure) return logFailure(token, *failure);
      qCDebug(log, "Record saved: %s", qPrintable(token));
    });
  });
}
