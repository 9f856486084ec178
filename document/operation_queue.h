#pragma once
#include <deque>
#include <functional>

#include "services/base.h"

// Operations that must not run at the same time: each begins when those before it have ended, at once when there are
// none. Main thread.
class OperationQueue : public Object {
 public:
  using Operation = std::function<void(std::function<void()> ended)>;
  void take(Operation operation);
  bool isIdle() const { return !running_ && waiting_.empty(); }

 private:
  void next();
  std::deque<Operation> waiting_;
  bool running_ = false;
};
