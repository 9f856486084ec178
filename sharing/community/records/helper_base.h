#pragma once
#include "services/cloud/record_database.h"
#include "sharing/community/records/community_log.h"
#include "sharing/community/records/community_records.h"

class QuilloraCommunityFolder;

// One of the community folder's jobs. The folder owns its helpers, and they reach one another through it.
class CloudkitHelperBase : public Object {
 public:
  explicit CloudkitHelperBase(QuilloraCommunityFolder& folder) : folder_(folder) {}

 protected:
  QuilloraCommunityFolder& folder_;
  RecordDatabase& database_ = RecordDatabase::shared();
};
