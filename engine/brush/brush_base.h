#pragma once
// What every kind of brush can be asked to do. A kind overrides what it supports; the default bodies answer "no".
// Nobody else asks of which kind a brush is.

#include <optional>
#include <string_view>
#include <vector>

#include "engine/stroke/stroke_context.h"

namespace engine {

class Brush;
class Layer;
class ShaderProgram;

// A stretch of a stroke, in canvas points.
struct Segment {
  Vec2 from, to;
  float progress = 1;            // length of the batch of points up to this segment's end ÷ length of the whole batch
  std::optional<Vec2> bristles;  // the direction that they are drawn in, or its opposite; none: that of the way
};

// Parameters that animators drive.
enum class Key { Unknown, BrushWidth, Width, ColorR, ColorG, ColorB, ColorA, TextureBlendFactor };
Key Key_FromName(std::string_view name);

// Seeds of the brushes inside, in the order of GetLeafBrushes().
using StrokeState = std::vector<std::uint32_t>;

class BrushBase {
 public:
  virtual ~BrushBase() = default;
  static BrushBase& None() {  // draws nothing: a lasso may do without a brush
    static BrushBase none;
    return none;
  }

  // What it is like.
  virtual bool PaintsInPlace() const { return false; }   // changes the layer itself: nothing floats over it meanwhile
  virtual bool CanBeWet() const { return false; }        // its paint may stay wet …
  virtual bool CanDarkenEdges() const { return false; }  // … and dry with dark edges
  virtual bool TakesPaintAway() const { return false; }

  virtual std::vector<Brush*> GetLeafBrushes() { return {}; }  // the stamping brushes inside, or itself
  virtual Brush* GetPainter() { return nullptr; }  // the one of them that lays down the tool's colour, and mixes it

  // What the interface sets.
  virtual bool HasColor() const { return false; }
  virtual void SetColor(const Color& color) {}  // opacities stay
  virtual bool HasContrast() const { return false; }
  virtual float GetContrast() const { return 0; }
  virtual void SetContrast(float value) {}
  virtual float GetRotation() const { return 0; }  // of the dab, radians

  // Kinds with a width and an opacity of their own. Those of the others are driven by animators and by the layer.
  virtual std::optional<float> GetWidth() const { return {}; }  // canvas points
  virtual void SetWidth(float canvasPoints) {}
  virtual bool IsSizedInPoints() const { return false; }  // the size slider gives the width, not a share of a range
  virtual bool SetOpacity(float value) { return false; }  // whether it has one
  struct Sliders {
    float size, opacity;
  };
  virtual std::optional<Sliders> GetSliders() const { return {}; }  // where they stand for the preset as loaded

  // The visible stroke. Rectangles are the canvas points touched; the framebuffer to draw into is bound.
  virtual void BeginStroke(Vec2 start) {}
  virtual Rect StrokeSegment(const Segment&) { return {}; }
  virtual bool FlushSegment(bool force, Rect& touched) { return false; }  // true: something was drawn
  virtual Rect Tap(Vec2 point) { return {}; }
  virtual void EndStroke() {}

  virtual void SetShader(std::string_view name) {}
  virtual const ShaderProgram* GetShader() const { return nullptr; }
  virtual void SetStrokeState(const StrokeState&) {}
  virtual StrokeState GetStrokeState() const { return {}; }

  // How the drawing layer combines the stroke with its alpha layer. `tap` asks for a single touch.
  virtual int GetAlphaMode(bool tap) const { return 0; }
  virtual float GetAlphaModeLevel() const { return 0; }
  virtual float GetAlphaModeWetOpacity() const { return 0; }
  virtual void AllowMask(bool allowed) {}  // false: the stroke does without its alpha layer

  // The same stroke in the alpha layer, which masks the visible one.
  virtual Rect StrokeSegmentAlpha(const Segment&) { return {}; }
  virtual bool FlushSegmentAlpha(bool force, Rect& touched) { return false; }
  virtual Rect TapAlpha(Vec2 point) { return {}; }

  virtual void CompositeStrokeLayer(Layer& target) {}  // told at the begin of a stroke where it will go
  virtual bool ErasesThroughAlpha() const { return false; }
  virtual bool RefreshAfterApply() const { return true; }  // false: laying the stroke down changes the whole layer

  // What is drawn between the two leaves no trace in the brush. States may be saved one after the other; what was drawn
  // since the oldest stays when that one is forgotten.
  virtual void SaveState() {}
  virtual void RestoreState() {}
  virtual void ForgetState() {}

  virtual void SetKeyValue(Key, float value) {}
};

}  // namespace engine
