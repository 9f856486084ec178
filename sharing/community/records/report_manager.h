#pragma once
// A report takes a post out of the listings, unless enough people like it.

#include "sharing/community/records/helper_base.h"

class CloudkitReportImageManager : public CloudkitHelperBase {
 public:
  using CloudkitHelperBase::CloudkitHelperBase;
  void reportRecord(const QString& post, const QString& reason, const QString& user, Completion done);
  void flagImageRecord(const QString& post, Completion done);
};
