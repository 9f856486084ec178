#pragma once
// Many devices write the records and no job on a server looks after them: they are mended as they are met.

#include "sharing/community/records/helper_base.h"

// One record at a time. What fails for a passing reason is tried again a minute later, a few times.
class CloudKitRecordUpdaterBase : public CloudkitHelperBase {
 public:
  using CloudkitHelperBase::CloudkitHelperBase;
  void addRecordToRepairList(const QString& name);

 protected:
  virtual void repairRecords(const QString& name, Completion done) = 0;

 private:
  void repairRecordsInQueue();
  QStringList waiting_;
  QMap<QString, int> failures_;
  bool repairing_ = false;
};

// Counts posts and likes. The user's own record also gets its flags, and the user's posts what the flags mean.
class CloudKitUserRecordUpdater : public CloudKitRecordUpdaterBase {
 public:
  using CloudKitRecordUpdaterBase::CloudKitRecordUpdaterBase;
  bool checkUserRecord(const Record& user, const Records& posts) const;  // false: it needs repair

 private:
  void repairRecords(const QString& name, Completion done) override;
  void store(const QString& name, const Records& posts, qint64 likesGiven, Completion done);
};

// Makes size, preview and thumbnail anew from the full picture. Only of the user's own posts.
class CloudkitImageRecordUpdater : public CloudKitRecordUpdaterBase {
 public:
  using CloudKitRecordUpdaterBase::CloudKitRecordUpdaterBase;

 private:
  void repairRecords(const QString& name, Completion done) override;
  void rebuild(Record post, const QByteArray& file, Completion done);
};

// Scans over all posts, for whoever looks after a community.
void fixAllRecords(QuilloraCommunityFolder& folder);
void repairFeaturedPosters(QuilloraCommunityFolder& folder);
void repairOftenHiddenPosters(QuilloraCommunityFolder& folder);
