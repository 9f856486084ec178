#pragma once
// Every hand trembles, and a mouse reports whole pixels: a slow line would be rough or a flight of stairs, and a quick
// curve has small corners. What comes after a point tells as much of its place as what came before. So a line ends
// at the hand, without any delay, and its end is drawn once more when the hand has gone on. It doesn't get smaller by
// it, as it would behind a filter.

#include <deque>
#include <vector>

#include "engine/geometry.h"

namespace engine {

class SmoothedLine {
 public:
  static std::vector<Vec2> Of(const std::vector<Vec2>& points, float tremor);  // a line that is finished

  void Begin() { points_.clear(); }
  // How far a reported place may lie beside the one that was meant, in the line's own unit. 0: it doesn't.
  void SetTremor(float most) { tremor_ = most; }
  float Reach() const;                        // as much before and after a point counts for it
  float Append(Vec2 point);                   // gives the way to it from the line's start
  void TakeBack() { points_.pop_back(); }     // the last point
  void ForgetBefore(float way);               // of points that nobody will ask for
  Vec2 PlaceOf(Vec2 point, float way) const;  // where it belongs by what lies around it

 private:
  struct Sum {  // of all places up to one: how often each counts is the way over which the line keeps it
    double x = 0, y = 0;
    Sum And(Vec2 from, Vec2 to, double way) const;
  };
  struct Passed {
    Vec2 point;
    float way = 0;
    Sum sum;
    double unrest = 0;  // sum of how much it has turned to and fro
    float beside = 0;   // how far the last report lies beside this one and the one before
  };
  using Point = std::deque<Passed>::const_iterator;
  Point FirstFrom(double way) const;
  Sum SumTo(double way, Point& next) const;  // the first point from there on, looked for from the one that is given
  float TremorAround(float way) const;

  std::deque<Passed> points_;
  float tremor_ = 0;
};

}  // namespace engine
