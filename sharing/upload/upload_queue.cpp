#include "sharing/upload/upload_queue.h"

void QuilloraSharingQueue::enqueueItem(QuilloraSharingQueueItem item) {
  queue_.push_back(std::move(item));
  if (queue_.size() == 1) startNextItem();
}

void QuilloraSharingQueue::startNextItem() {
  if (queue_.empty()) return;
  std::exchange(queue_.front().execute, {})([self = Weak<QuilloraSharingQueue>(this)](std::optional<Error> outcome) {
    if (!self) return;
    self->removeFirstItem(outcome);
    self->startNextItem();
  });
}

// It stays in the queue while it reports, so that what its completion queues waits for its turn.
void QuilloraSharingQueue::removeFirstItem(const std::optional<Error>& outcome) {
  if (const UploadDone& completion = queue_.front().completion) completion(outcome);
  queue_.pop_front();
}
