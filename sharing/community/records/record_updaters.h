#pragma once
// Many devices write the records and no job on a server looks after them: they are mended as they are met.

#include "sharing/community/records/helper_base.h"

// One record at a time. What fails for a passing reason is tried again a minute later, a few times.
class CloudKitRecordUpdaterBase : public CloudkitHelperBase {
 public:
  CloudKitRecordUpdaterBase(QuilloraCommunityFolder& folder, QString type, QStringList keys = {})
      : CloudkitHelperBase(folder), type_(std::move(type)), keys_(std::move(keys)) {}
  void addRecordToRepairList(const QString& name);
  void RepairRecordsInQueue();

 protected:
  // With the record to save; with none if it is left alone.
  using Repaired = std::function<void(std::optional<Record> record, Failure failure)>;
  virtual void repairRecords(const Record& record, Repaired completion) = 0;
  virtual void onRecordRepaired(const Record& stored) = 0;

 private:
  void updateRecords(const Record& record);
  void repairEnded(const Failure& failure);

  QString type_;
  QStringList keys_;
  QStringList recordsNamesToRepair_;
  QString currentRecordInRepairName_;  // empty: none is being repaired
  QMap<QString, int> failures_;
};

// Counts posts and likes. The user's own record also gets its flags, and the user's posts what the flags mean.
class CloudKitUserRecordUpdater : public CloudKitRecordUpdaterBase {
 public:
  explicit CloudKitUserRecordUpdater(QuilloraCommunityFolder& folder) : CloudKitRecordUpdaterBase(folder, "Users") {}
  bool checkUserRecord(const Record& user, const Records& posts) const;  // false: it needs repair

 private:
  void repairRecords(const Record& user, Repaired completion) override;
  void onRecordRepaired(const Record& user) override;
  Records posts_;  // of the user who is being repaired
};

// Makes size, preview and thumbnail anew from the full picture. Only of the user's own posts.
class CloudkitImageRecordUpdater : public CloudKitRecordUpdaterBase {
 public:
  explicit CloudkitImageRecordUpdater(QuilloraCommunityFolder& folder)
      : CloudKitRecordUpdaterBase(folder, "Images", {"user", "file"}) {}

 private:
  void repairRecords(const Record& post, Repaired completion) override;
  void onRecordRepaired(const Record& post) override;
};
