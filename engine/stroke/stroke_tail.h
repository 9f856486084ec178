#pragma once
// The end of a stroke is drawn anew in each frame, because it may still change. What is drawn so leaves no trace in
// brush and layers.
//
//   what changes it                                         for how long
//   a filter holds the line back behind the hand            up to its last point; the rest leads straight to the hand
//   a taper ends where the stroke ends                      its length
//   what comes next tells more of a mouse's place           SmoothedLine::Reach()

#include <deque>
#include <functional>

#include "engine/brush/animators.h"
#include "engine/geometry.h"
#include "engine/layers/layer_copy.h"
#include "engine/stroke/line_smoothing.h"
#include "engine/stroke/stroke_context.h"

namespace engine {

class DrawingRenderer;

class StrokeTail {
 public:
  // How the stroke is painted. Both add the canvas points that they touch.
  struct Painting {
    std::function<void(const Segment&, Rect& touched)> draw;
    std::function<void(Rect& touched)> flush;
  };
  StrokeTail(DrawingRenderer& renderer, Painting painting) : renderer_(renderer), painting_(std::move(painting)) {}

  void Begin(bool masks);  // for a stroke that floats over its layer; with an alpha layer
  void End();
  bool Exists() const { return exists_; }  // or else each point is drawn for good when it comes
  void Collect();                          // the points that have come in
  void Draw(bool ended, Rect& touched);

 private:
  struct Point {
    Vec2 place;
    float way = 0;  // from the stroke's start
    float progress = 1;
    PenSample sample;
    AnimatorStates states;
  };

  bool HidesItsEdge() const;
  std::size_t FirstOpen() const;
  bool ReachHand();
  void DrawTo(Point&, Vec2& from, Rect& touched);
  void TakeBack(Rect& touched);
  void KeepFinished(const Rect& finished);

  DrawingRenderer& renderer_;
  const Painting painting_;
  bool exists_ = false, masks_ = false;
  std::deque<Point> points_;  // from the last one that is drawn for good
  SmoothedLine line_;
  LayerCopy without_, alphaWithout_;  // the layers without the tail
  Rect touched_;                      // where it was drawn
};

}  // namespace engine
