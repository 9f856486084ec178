#pragma once
// A driver can need up to a tenth of a second for its first draw with a program. To have that done ahead, the same is
// drawn on a sheet that nobody sees, in one idle frame after the other: each goes on where the last one has stopped,
// and leaves out the rest. So nothing that is kept may be drawn in a rehearsal.

#include <algorithm>
#include <chrono>

namespace engine {

class Rehearsal {
 public:
  explicit Rehearsal(int first) : first_(std::max(first, 1)) { running_ = this; }
  ~Rehearsal() { running_ = nullptr; }
  Rehearsal(const Rehearsal&) = delete;
  Rehearsal& operator=(const Rehearsal&) = delete;

  int Next() const { return next_; }  // the first of the next frame; 0: all is drawn

  // Asked whenever a program is chosen, which also counts them.
  static bool LeavesOut() { return running_ && !running_->IsDue(); }

 private:
  bool IsDue() {
    constexpr std::chrono::milliseconds kShare{4};
    if (next_ > 0 || ++count_ < first_) return false;
    const auto now = std::chrono::steady_clock::now();
    if (count_ == first_)
      end_ = now + kShare;
    else if (now >= end_)
      next_ = count_;
    return next_ == 0;
  }

  inline static Rehearsal* running_ = nullptr;
  int first_, count_ = 0, next_ = 0;
  std::chrono::steady_clock::time_point end_;
};

}  // namespace engine
