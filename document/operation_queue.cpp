#include "document/operation_queue.h"

void OperationQueue::take(Operation operation) {
  waiting_.push_back(std::move(operation));
  next();
}

void OperationQueue::next() {
  while (!running_ && !waiting_.empty()) {
    Operation operation = std::move(waiting_.front());
    waiting_.pop_front();
    running_ = true;
    operation([self = Weak<OperationQueue>(this)] {
      if (!self) return;
      self->running_ = false;
      self->next();
    });
  }
}
