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

  QueryType getLastQueryType() const { return lastRequestType_; }
  const Records& currentFilterRecords() const { return currentFilterRecords_; }
  bool hasMoreContent() const { return currentRequestCursor_.has_value(); }

  // `completion` hears that currentFilterRecords() is new: once, or twice when the kept page has to come first. After a
  // failure they are the kept page, or none. A later request silences an earlier one.
  void queryWithType(QueryType type, Object* owner, Completion completion);
  void queryWithPredicate(const std::optional<RecordQuery>& predicate, Object* owner, Completion completion);
  // Appends the next page, if this kind is still shown.
  void queryCurrentCursorForType(QueryType type, Object* owner, Completion completion);
  void forget(const QString& post);

  // A featured listing begins with a drawing that fits the cover.
  static Records fromFirstLandscape(Records posts);

 private:
  Completion startRequest(Object* owner, Completion completion);
  void fetchFirstPage(const std::optional<RecordQuery>& predicate, Completion ended);
  void showKeptPage();
  void take(const Records& page);
  void loadCacheForRequest();
  void saveCacheForRequest();

  QueryType lastRequestType_ = QueryType::Featured;
  std::optional<double> lastRequestTime_;  // of the last switch of kind; loop time
  Records currentFilterRecords_;
  std::optional<RecordQuery> currentRequestCursor_;
  QMap<QueryType, Records> lastRequestsCache_;
  Ref<Queue> writes_;  // of that cache
  int request_ = 0;
  bool arrived_ = false;
};
