#include "document/package/watchdog.h"

#include <limits>

namespace {
thread_local Watchdog* current = nullptr;
}

void Watchdog::watch(const std::function<void()>& job) {
  current = this;
  if (mayGoOn()) job();
  current = nullptr;
}

bool Watchdog::mayGoOn() { return !current || current->steps_++ >= 0; }

void Watchdog::giveUp() { steps_ = std::numeric_limits<long long>::min(); }

bool Watchdog::givesUp(int patience) {
  if (++callsWithoutStep_ >= patience &&
      steps_.compare_exchange_strong(stepsSeen_, std::numeric_limits<long long>::min()))
    return true;
  if (const long long steps = steps_; steps != stepsSeen_ || callsWithoutStep_ >= patience) {
    stepsSeen_ = steps;
    callsWithoutStep_ = 0;
  }
  return false;
}
