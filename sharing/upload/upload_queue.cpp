#include "sharing/upload/upload_queue.h"

#include "services/app.h"

void QuilloraSharingQueueItem::execute() {
  if (!upload_) return warnQueueItemCompletion();
  const Ref<QuilloraSharingQueueItem> self = Weak<QuilloraSharingQueueItem>(this).lock();
  std::exchange(upload_, {})([self](const std::optional<Error>& outcome) {
    if (self->uploadCompletion_) self->uploadCompletion_(outcome);
    self->warnQueueItemCompletion();
  });
}

void QuilloraSharingQueueItem::warnQueueItemCompletion() {
  if (queueItemCompletion) std::exchange(queueItemCompletion, {})();
}

// An item stays in the queue while it reports, so that what its completion queues waits for its turn.
void QuilloraSharingQueue::enqueueItem(const Ref<QuilloraSharingQueueItem>& item) {
  if (!backgroundTask_) backgroundTask_ = app().beginBackgroundTask();
  queue_.push_back(item);
  item->queueItemCompletion = [self = Weak<QuilloraSharingQueue>(this)] {
    if (!self) return;
    self->removeFirstItem();
    self->startNextItem();
  };
  if (queue_.size() == 1) startNextItem();
}

void QuilloraSharingQueue::startNextItem() {
  if (queue_.empty())
    letApplicationEnd();
  else
    Ref(queue_.front())->execute();
}

void QuilloraSharingQueue::removeFirstItem() {
  if (!queue_.empty()) queue_.pop_front();
}

void QuilloraSharingQueue::letApplicationEnd() {
  if (backgroundTask_) app().endBackgroundTask(*std::exchange(backgroundTask_, {}));
}
