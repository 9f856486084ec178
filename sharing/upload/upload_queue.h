#pragma once
// Uploads run one at a time, in the order in which they were queued. The queue doesn't look at how they end.

#include <deque>

#include "sharing/upload/sharer.h"

struct QuilloraSharingQueueItem {
  std::function<void(UploadDone)> execute;  // one upload of one sharer
  UploadDone completion;                    // hears the outcome before the next job starts; there may be none
};

class QuilloraSharingQueue : public Object {
 public:
  void enqueueItem(QuilloraSharingQueueItem item);  // starts it at once if the queue is idle
  bool isIdle() const { return queue_.empty(); }

 private:
  void startNextItem();
  void removeFirstItem(const std::optional<Error>& outcome);

  std::deque<QuilloraSharingQueueItem> queue_;  // the first one runs
};
