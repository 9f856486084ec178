#pragma once
// A report takes a post out of the listings, unless enough people like it.

#include "sharing/community/records/helper_base.h"

class CloudkitReportImageManager : public CloudkitHelperBase {
 public:
  using CloudkitHelperBase::CloudkitHelperBase;

  // A report that is dropped on purpose is no failure.
  void reportRecordWithName(const QString& post, const QString& reason, Completion done = {});

 private:
  void reportRecord(const QString& post, const QString& reason, Completion done);
  void flagImageRecord(const QString& post, Completion done);
};
