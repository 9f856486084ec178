#pragma once
// Takes paint away: wet paint by stamping it out, dry paint by how the stroke is laid onto its layer. On the lowest
// layer the paper comes back.

#include <array>
#include <optional>

#include "engine/brush/brush.h"

namespace engine {

class Eraser : public BrushBase {
 public:
  explicit Eraser(StrokeContext& context) : brush(context), context_(context) {}

  Brush brush;

  void BeginStroke(Vec2 start) override;
  Rect StrokeSegment(const Segment&) override;
  bool FlushSegment(bool force, Rect& touched) override;
  Rect Tap(Vec2 point) override;
  void EndStroke() override { brush.EndStroke(); }
  void SetShader(std::string_view name) override { brush.SetShader(name); }
  const ShaderProgram* GetShader() const override { return brush.GetShader(); }
  void SetStrokeState(const StrokeState& state) override { brush.SetStrokeState(state); }
  StrokeState GetStrokeState() const override { return brush.GetStrokeState(); }
  std::vector<Brush*> GetLeafBrushes() override { return {&brush}; }
  bool TakesPaintAway() const override { return true; }
  int GetAlphaMode(bool tap) const override;
  Rect StrokeSegmentAlpha(const Segment& segment) override { return brush.StrokeSegment(segment); }
  bool FlushSegmentAlpha(bool force, Rect& touched) override { return brush.FlushSegment(force, touched); }
  Rect TapAlpha(Vec2 point) override;
  void CompositeStrokeLayer(Layer& target) override { target_ = &target; }
  bool ErasesThroughAlpha() const override { return ErasesPaint(); }
  void SaveState() override { brush.SaveState(); }
  void RestoreState() override { brush.RestoreState(); }
  void ForgetState() override { brush.ForgetState(); }

 private:
  void Prepare();
  // Else it paints the paper, below the stroke in the alpha layer.
  bool ErasesPaint() const { return context_.strokeIsWet || context_.currentLayer > 0; }
  void PaintPaper(const Rect& touched);

  StrokeContext& context_;
  Layer* target_ = nullptr;  // of the stroke
  Rect tapped_;
  struct Paint {
    Color color;
    int blendSrcFactor, blendDstFactor;
  };
  std::optional<std::array<Paint, 2>> own_;  // of stroke and tap, while wet paint is erased
};

}  // namespace engine
