#pragma once
// The paint that a brush carries: it picks up what lies on the sheet and leaves some of its own.

#include <vector>

#include "engine/brush/color_map.h"
#include "engine/geometry.h"

namespace engine {

struct MixSettings {
  bool enabled = true;
  float color = 0;                // weight of the brush's own colour, squared before use
  float rateIn = 0;               // how fast paint is picked up; 0 switches mixing off
  float rateOut = 0;              // how fast the brush's colour comes back where there is no paint
  int period = 5;                 // stamps from one look at the sheet to the next
  int writeDelay = 10;            // stamps before a deposit is written, so that a brush doesn't pick up its own
  float stampScale = 0.8f;        // width of a deposit ÷ width of the stamp
  bool withTransparency = false;  // only what was picked up, fading to white
  float startDistance = 0;        // canvas points before anything is picked up
};

// Positions and diameters are canvas pixels. A copy is all that must be kept to draw a stretch again.
class Mixing {
 public:
  void Begin(const MixSettings&, Color brush);
  void Walk(float distance) { distance_ += distance; }
  void PickUp(const MixSettings&, Color brush, const ColorMap&, Vec2 position);
  Color Mix(const MixSettings&, Color own) const;
  void Deposit(const MixSettings&, ColorMap&, Color, Vec2 position, float diameter);
  void WritePending(const MixSettings&, ColorMap&);

 private:
  struct Pending {
    Color color;
    Vec2 position;
    float diameter;
  };
  Color carried_;
  int countdown_ = 0;
  bool takesFirstSample_ = false;
  float distance_ = 0;
  std::vector<Pending> pending_;  // oldest first
};

}  // namespace engine
