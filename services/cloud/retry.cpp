#include "services/cloud/retry.h"

#include "services/loop.h"

namespace {

constexpr int kAttempts = 5;
constexpr double kFirstPause = 0.5;  // seconds

bool mayPass(const Failure& failure, Retry retry) {
  if (is(failure, RecordError::NetworkFailure)) return retry == Retry::Always;
  return is(failure, RecordError::NetworkUnavailable) || is(failure, RecordError::ServiceUnavailable) ||
         is(failure, RecordError::ServerFull) || is(failure, RecordError::RecordChanged);
}

struct Attempts {
  Object* owner;
  Weak<Object> alive;
  std::function<void(Completion)> attempt;
  Completion done;
  Retry retry;

  void run(int made) const {
    attempt([*this, made](Failure failure) {
      if (owner && !alive) return;
      if (made + 1 < kAttempts && mayPass(failure, retry)) {
        // Who lost a race needs no pause the first time: the other one is through.
        double pause = made == 0 && is(failure, RecordError::RecordChanged) ? 0 : kFirstPause * (1 << made);
        loop().after(pause, owner, nullptr, [*this, made] { run(made + 1); });
      } else if (done) {
        done(failure);
      }
    });
  }
};

}  // namespace

void withRetries(Object* owner, std::function<void(Completion)> attempt, Completion done, Retry retry) {
  Attempts{owner, owner, std::move(attempt), std::move(done), retry}.run(0);
}
