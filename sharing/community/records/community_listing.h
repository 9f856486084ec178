#pragma once
// The listing that is shown, page by page. The first page of each kind is kept across launches: it stands in when the
// database is slow or can't be reached.

#include <QMap>

#include "sharing/community/records/helper_base.h"

class Queue;

class CommunityListing : public CloudkitHelperBase {
 public:
  using QueryType = QuilloraCommunityQueryType;
  explicit CommunityListing(QuilloraCommunityFolder& folder);

  QueryType getLastQueryType() const { return type_; }
  const Records& records() const { return records_; }
  bool hasMore() const { return next_.has_value(); }

  // `done` hears that records() is new: once, or twice when the kept page has to come first. After a failure they are
  // the kept page, or none. A later request silences an earlier one.
  void queryWithType(QueryType type, Object* owner, Completion done);
  void queryCurrentCursor(Object* owner, Completion done);  // appends the next page
  void forget(const QString& post);

  // A featured listing begins with a drawing that fits the cover.
  static Records fromFirstLandscape(Records posts);

 private:
  void queryWithPredicate(Completion done);
  void take(const Records& page);
  void loadCacheForRequest();
  void saveCacheForRequest();

  QueryType type_ = QueryType::Featured;
  Records records_;
  std::optional<RecordQuery> next_;
  int request_ = 0;
  std::optional<double> switchedAt_;  // loop time
  bool arrived_ = false;
  QMap<QueryType, Records> firstPages_;
  Ref<Queue> writes_;
};
