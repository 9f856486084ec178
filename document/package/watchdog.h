#pragma once
// A call into a drive that hangs can't be interrupted, so the main thread stops waiting for it instead. The job tells
// of its progress, and learns in the same breath whether it was given up: then the user has gone on without it, and it
// must delete nothing more. The same holds for a file that takes too long to read.

#include <atomic>
#include <functional>

class Watchdog {
 public:
  // --- the worker
  void watch(const std::function<void()>& job);
  // True outside of a watched job. After a true answer there is the whole patience for the next step.
  static bool mayGoOn();

  // --- the main thread, at regular times. True: it has stood still for `patience` calls, and is given up from now on.
  bool givesUp(int patience);
  void giveUp();  // at once: the user doesn't want it any more
  bool hasGivenUp() const { return steps_ < 0; }

 private:
  std::atomic<long long> steps_ = 0;  // negative: given up
  long long stepsSeen_ = 0;
  int callsWithoutStep_ = 0;
};
