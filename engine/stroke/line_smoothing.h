#pragma once
// A mouse reports whole pixels, and the drawing has finer ones: a slow, shallow line would be a flight of stairs, and a
// quick curve has small corners. What comes after a point tells as much of its place as what came before. So the end of
// a line is drawn as it was reported, without any delay, and once more when the hand has gone on.

#include <deque>
#include <vector>

#include "engine/geometry.h"

namespace engine {

class SmoothedLine {
 public:
  static std::vector<Vec2> Of(const std::vector<Vec2>& points, float pixel);  // a line that is finished

  void Begin() { points_.clear(); }
  void SetPixel(float size) { pixel_ = size; }  // of a reported one, in the line's own unit; 0: its points are exact
  float Reach() const;                          // as much before and after a point counts for it
  float Append(Vec2 point);                     // gives the way to it from the line's start
  void TakeBack() { points_.pop_back(); }       // the last point
  void ForgetBefore(float way);                 // of points that nobody will ask for
  // Where a point belongs by what lies around it: never more than half a pixel from where it was reported.
  Vec2 PlaceOf(Vec2 point, float way) const;

 private:
  struct Passed {
    Vec2 point;
    float way;
  };
  Vec2 At(float way) const;

  std::deque<Passed> points_;
  float pixel_ = 0;
};

}  // namespace engine
