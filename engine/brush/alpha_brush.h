#pragma once
// Lays a repeating picture into the stroke's shape, or into the region that is tapped.

#include "engine/brush/brush.h"

namespace engine {

class AlphaBrush : public BrushBase {
 public:
  explicit AlphaBrush(StrokeContext& context) : brush(context), context_(context) {}

  Brush brush;
  bool tilable = true;  // kept, draws nothing
  bool noisy = true;    // each stroke a little lighter or darker

  void SetTextureName(const std::string&);

  void BeginStroke(Vec2 start) override;
  bool FlushSegment(bool force, Rect& touched) override { return brush.FlushSegment(false, touched); }
  void EndStroke() override { brush.EndStroke(); }
  void SetShader(std::string_view name) override { brush.SetShader(name); }
  const ShaderProgram* GetShader() const override { return brush.GetShader(); }
  void SetStrokeState(const StrokeState& state) override { brush.SetStrokeState(state); }
  StrokeState GetStrokeState() const override { return brush.GetStrokeState(); }
  std::vector<Brush*> GetLeafBrushes() override { return {&brush}; }
  bool CanBeWet() const override { return true; }
  bool CanDarkenEdges() const override { return true; }
  int GetAlphaMode(bool) const override { return 2; }  // multiply: the picture shows where the stroke is
  Rect StrokeSegmentAlpha(const Segment& segment) override { return brush.StrokeSegment(segment); }
  bool FlushSegmentAlpha(bool force, Rect& touched) override { return brush.FlushSegment(force, touched); }
  Rect TapAlpha(Vec2 point) override;
  void CompositeStrokeLayer(Layer& target) override { target_ = &target; }
  bool RefreshAfterApply() const override { return false; }

 private:
  void FillAround(Vec2 start, Layer& target);

  StrokeContext& context_;
  std::string textureName_;
  TexturePtr picture_;
  Layer* target_ = nullptr;  // of the stroke
};

}  // namespace engine
