#pragma once
// A steady width is only known when the hand has gone on. Hands begin slowly, and slow means thick: quick lines would
// shrink while they are looked at. But a hand that gets quicker goes on doing so for a while, so the end of a line is
// shown as thin as it would be then. Of a hand that has just begun nothing is known: it may become the quickest, and
// the line soaks in within a sixth of a second when it doesn't. Who draws evenly sees what stays.

#include "engine/stroke/steady_width.h"

namespace engine {

class ForeseenWidth {
 public:
  ForeseenWidth(float least, float most) : least_(least), most_(most), thinning_(most - least) {}  // that a speed gives

  void Append(float time, float width, std::int64_t now);  // `time` is the drawing clock's, `now` in milliseconds
  void ForgetBefore(float time) { steady_.ForgetBefore(time); }
  void Foresee(std::int64_t now);   // before it is shown
  void Finish() { thinning_ = 0; }  // the hand was lifted: what is shown stays
  float At(float time) const;       // of the drawing clock
  bool IsSoakingIn() const { return thinning_ > 0 && HasBegun(); }

 private:
  bool HasBegun() const { return !steady_.IsEmpty() && steady_.Newest().time > 0; }  // to draw, rather than to rest

  const float least_, most_;
  SteadyWidth steady_, continued_;
  float thinning_;             // in the next kAhead
  std::int64_t foreseen_ = 0;  // when that was looked at
  std::int64_t advanced_ = 0;  // when the hand drew last
};

}  // namespace engine
