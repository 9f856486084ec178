#pragma once
// Two brushes for one stroke: the first draws its shape into the alpha layer, the second paints through it.
// Bristles over a soft body, chalk over a tint, water over pigment.

#include <optional>

#include "engine/brush/brush.h"

namespace engine {

class Dual : public BrushBase {
 public:
  explicit Dual(StrokeContext&);

  Brush brush0, brush1;

  // Numbers of AlphaMode_FromName(). Below 2 there is no mask: the first brush paints alone.
  void SetAlphaMode(int mode) { alphaMode_ = mode; }
  int GetAlphaMode() const { return alphaMode_; }
  void SetAlphaModeLevel(float);
  float GetAlphaModeLevel() const override;
  void SetAlphaModeWetOpacity(float opacity) { wetOpacity_ = opacity; }
  float GetAlphaModeWetOpacity() const override { return wetOpacity_; }

  void BeginStroke(Vec2 start) override;
  Rect StrokeSegment(const Segment& segment) override { return Painter().StrokeSegment(segment); }
  bool FlushSegment(bool force, Rect& touched) override;
  Rect Tap(Vec2 point) override { return Painter().Tap(point); }
  void EndStroke() override;
  void SetShader(std::string_view name) override;
  const ShaderProgram* GetShader() const override { return brush0.GetShader(); }
  void SetStrokeState(const StrokeState&) override;
  StrokeState GetStrokeState() const override;
  std::vector<Brush*> GetLeafBrushes() override { return {&brush0, &brush1}; }
  int GetAlphaMode(bool tap) const override;
  Rect StrokeSegmentAlpha(const Segment&) override;
  bool FlushSegmentAlpha(bool force, Rect& touched) override;
  Rect TapAlpha(Vec2 point) override;
  void SaveState() override;
  void RestoreState() override;

 private:
  bool Masks() const { return alphaMode_ >= 2; }
  Brush& Painter() { return Masks() ? brush1 : brush0; }
  void PrepareMaskBrush();

  StrokeContext& context_;
  int alphaMode_ = 2;
  float alphaModeLevel_ = 0, wetOpacity_ = 0.5f;
  bool alphaFlushed_ = false;
  struct Factors {
    int source, destination;
  };
  std::optional<Factors> ownFactors_;  // of the first brush, while it draws masks
};

}  // namespace engine
