#pragma once
// Looks through all posts for records to mend. Nothing does so by itself: it is for whoever looks after a community.

#include <QHash>

#include "sharing/community/records/helper_base.h"

class CommunityScans : public CloudkitHelperBase {
 public:
  using CloudkitHelperBase::CloudkitHelperBase;
  using Cursor = std::optional<RecordQuery>;  // none: from the beginning

  void queryAllRecordsForUpdate(const Cursor& cursor = {});     // completes those that miss a field
  void featuredOperationWithCursor(const Cursor& cursor = {});  // repairs the records of featured posters
  void hiddenOperationWithCursor(const Cursor& cursor = {});    // and of those with three hidden posts

 private:
  void scan(const RecordQuery& page, std::function<void(const Records&)> take,
            void (CommunityScans::*next)(const Cursor&));
  void countPosters(const Records& posts, QHash<QString, int>& counts, int enough);
  QHash<QString, int> featuredPosts_, hiddenPosts_;  // by poster
};
