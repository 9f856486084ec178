#pragma once
// Uploads run one at a time, in the order in which they were queued. The queue doesn't look at how they end, and the
// application waits for the last of them before it ends.

#include <deque>

#include "sharing/upload/sharer.h"

// One upload; queue_items.h has a kind for each network.
class QuilloraSharingQueueItem : public Object {
 public:
  using Upload = std::function<void(UploadDone)>;
  explicit QuilloraSharingQueueItem(Upload upload = {}, UploadDone completion = {})
      : upload_(std::move(upload)), uploadCompletion_(std::move(completion)) {}

  void execute();                             // once; without an upload it is over at once
  std::function<void()> queueItemCompletion;  // tells the queue, after the caller has heard the outcome

 private:
  void warnQueueItemCompletion();

  Upload upload_;
  UploadDone uploadCompletion_;
};

class QuilloraSharingQueue : public Object {
 public:
  using Items = std::deque<Ref<QuilloraSharingQueueItem>>;

  void enqueueItem(const Ref<QuilloraSharingQueueItem>& item);  // starts it at once if the queue is empty
  const Items& queue() const { return queue_; }                 // the first one runs
  bool holdsApplication() const { return backgroundTask_.has_value(); }
  void letApplicationEnd();  // what hasn't arrived by then is lost

 private:
  void startNextItem();
  void removeFirstItem();

  Items queue_;
  std::optional<int> backgroundTask_;
};
