#pragma once
// The end of a stroke may still change: it has a taper, or what comes next tells more of its place. So it is drawn anew
// in each frame. What is drawn so leaves no trace in brush and layers.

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
    PenSample sample;
    AnimatorStates states;
  };

  bool HidesItsEdge() const;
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
