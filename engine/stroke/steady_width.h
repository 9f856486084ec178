#pragma once
// Without pressure a slow line is a thick one, and each hand is slow at both ends of a line: quick ones would look like
// bones. What comes after a point tells, as well as what came before, how quickly its line was meant. So a point gets
// the least width that the speed gave some time before and after it, averaged over half of that. At the line's ends,
// where there is nothing on one side, it is as much more on the other.

#include <cstdint>
#include <deque>

#include "engine/geometry.h"

namespace engine {

// The time in which the hand draws, milliseconds. It stands still while the hand rests, however much that trembles.
class DrawingClock {
 public:
  void Begin(Vec2 hand, std::int64_t time);
  float Advance(Vec2 hand, std::int64_t time);

 private:
  Vec2 behind_;  // follows the hand like something on a leash
  std::int64_t last_ = 0;
  float now_ = 0;
};

class SteadyWidth {
 public:
  static constexpr float kAround = 80, kMean = kAround / 4;  // milliseconds of drawing, before and after a point
  static constexpr float kReach = 2 * kAround + kMean;       // within which others count for it

  void Append(float time, float width);  // as the speed gives it
  void ForgetBefore(float time);         // of points that nobody will ask for
  float At(float time) const;

  bool IsEmpty() const { return passed_.empty(); }
  struct Given {
    float time, width;
  };
  Given Newest() const { return {passed_.back().time, passed_.back().width}; }
  float Change() const;  // of what the speed gave last, in a millisecond

 private:
  struct Passed {
    float time, width, least;  // around it
  };
  float LeastAt(float time) const;

  std::deque<Passed> passed_;
};

}  // namespace engine
