#pragma once
// Values change at once, the picture follows: code that reads a value during an animation gets the end value.

#include <functional>

#include "kit/view.h"

enum class Curve { EaseInOut, EaseIn, EaseOut, Linear };

struct Motion {
  double seconds = 0.25;
  double delay = 0;
  Curve curve = Curve::EaseInOut;
  double damping = 1;    // below 1: a spring
  double velocity = 0;   // of a spring at its start: distances a second
  bool touches = false;  // otherwise new touches pass by a view while it moves
  bool repeats = false;  // for ever, there and back
};

// Animates centre, bounds (so frame and scroll offset), transform, alpha, background and shadow when they are set
// inside `changes`. It starts from what the screen shows at its own start; an older animation goes on until then, so
// key frames are several calls with delays. A plain set stops the animation. `done` runs exactly once, on the loop,
// delay + seconds after the call, whatever became of the views.
void animate(const Motion& motion, const std::function<void()>& changes, std::function<void()> done = {});
void crossDissolve(View& view, double seconds, const std::function<void()>& changes, std::function<void()> done = {});

// Switches animations off while it lives.
class NoAnimation {
 public:
  NoAnimation();
  ~NoAnimation();
  NoAnimation(const NoAnimation&) = delete;
};

// Freezes changes and shows them by percent; the real values stay alone until commit().
class Scrub {
 public:
  Scrub(double seconds, const std::function<void()>& changes);
  ~Scrub();
  Scrub(const Scrub&) = delete;
  void setPercent(double percent);               // 0 to 1
  void commit(std::function<void()> done = {});  // animates the rest of the way
  void revert(std::function<void()> done = {});  // animates back

 private:
  struct State;
  std::shared_ptr<State> state_;
};
