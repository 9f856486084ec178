#pragma once
// A finger in the paint: carries what lies under it a little further with each step.
// It works on a copy of the layer's pixels and sends the changed part back once a frame. With symmetry there are
// several, each with its own paint.

#include <string>
#include <vector>

#include "engine/brush/brush_base.h"
#include "engine/brush/fine_pixels.h"
#include "engine/brush/placement.h"

namespace engine {

class Smudge : public BrushBase {
 public:
  explicit Smudge(StrokeContext&);

  float flow = 0.05f;   // step ÷ width
  float rate = 0.3f;    // what the preset reports as its size
  float opacity = 1;    // how much is carried along
  float retention = 0;  // how much of its paint the finger keeps with each step; without any it only pushes the picture
  float positionJitter = 0;

  void SetBrushName(const std::string&);  // a mask for the finger; none: a square
  void SetAngleJitter(float);

  bool PaintsInPlace() const override { return true; }
  std::optional<float> GetWidth() const override;  // in whole pixels
  void SetWidth(float canvasPoints) override;
  bool SetOpacity(float value) override;
  std::optional<Sliders> GetSliders() const override { return Sliders{.size = rate, .opacity = opacity}; }
  Rect StrokeSegment(const Segment&) override;
  bool FlushSegment(bool force, Rect& touched) override;
  void CompositeStrokeLayer(Layer& target) override;  // the layer to smudge
  void SetKeyValue(Key, float value) override;

 private:
  // One way to hold the finger.
  struct Finger {
    std::vector<float> mask;  // 0..1
    std::vector<int> origin;  // where each pixel was before the finger was turned; -1: outside
  };
  // What the finger does at one of the places where a ruler wants it.
  struct Touch {
    FinePixels::Square carried;  // nothing until the first touch has picked it up
    std::vector<int> upright;    // where each pixel of a turned or mirrored dab is in an upright one; -1: outside
    Rect changed;                // pixels of the layer, bottom row first
  };

  void MakeFingers();
  std::vector<int> UprightPixels(const Placement&) const;
  void Step(Rect& touched);
  void Smear(Touch&, const Placement&, Vec2 shift, const Finger*);
  void FindShares(const Touch&, const Finger*, int x, int y);
  void PickUp(FinePixels::Square& carried) const;
  float Random(float from, float to);

  StrokeContext& context_;
  std::string pictureName_;
  float points_ = 32;  // its width
  float angleJitter_ = 0;

  bool fingersAreCurrent_ = false;
  int width_ = 0;  // pixels of the layer
  int side_ = 0;   // of a dab; larger than the width when it turns
  std::vector<Finger> fingers_;

  Layer* layer_ = nullptr;
  Vec2 pixelsOfPoint_;
  bool alphaLocked_ = false;
  FinePixels pixels_;                 // of the layer
  std::vector<std::uint8_t> region_;  // how far each of them may change; empty: all of them, wholly

  bool begun_ = false;
  Vec2 position_;  // pixels, from the top
  std::vector<Touch> touches_;
  FinePixels::Square read_, mixed_, turned_;
  std::vector<int> shares_;  // how much of each pixel is replaced, of 256
};

}  // namespace engine
