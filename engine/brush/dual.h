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
  void SetAlphaMode(int mode) { alphaMode_ = ownAlphaMode_ = mode; }
  int GetAlphaMode() const { return alphaMode_; }
  void AllowMask(bool allowed) override { alphaMode_ = allowed ? ownAlphaMode_ : 0; }
  void SetAlphaModeLevel(float);
  float GetAlphaModeLevel() const override;
  void SetAlphaModeWetOpacity(float opacity) { wetOpacity_ = opacity; }
  float GetAlphaModeWetOpacity() const override { return wetOpacity_; }

  void BeginStroke(Vec2 start) override;
  Rect StrokeSegment(const Segment& segment) override { return GetPainter()->StrokeSegment(segment); }
  bool FlushSegment(bool force, Rect& touched) override;
  Rect Tap(Vec2 point) override { return GetPainter()->Tap(point); }
  void EndStroke() override;
  void SetShader(std::string_view name) override;
  const ShaderProgram* GetShader() const override { return brush0.GetShader(); }
  void SetStrokeState(const StrokeState&) override;
  StrokeState GetStrokeState() const override;
  std::vector<Brush*> GetLeafBrushes() override { return {&brush0, &brush1}; }
  Brush* GetPainter() override { return Masks() ? &brush1 : &brush0; }
  bool CanBeWet() const override { return true; }
  bool CanDarkenEdges() const override { return true; }
  bool HasColor() const override { return true; }
  void SetColor(const Color&) override;
  bool HasContrast() const override { return ownAlphaMode_ != 0 || brush0.HasTexture(); }
  float GetContrast() const override { return GetAlphaModeLevel(); }
  void SetContrast(float value) override { SetAlphaModeLevel(value); }
  float GetRotation() const override { return brush0.GetRotation(); }
  int GetAlphaMode(bool tap) const override;
  Rect StrokeSegmentAlpha(const Segment&) override;
  bool FlushSegmentAlpha(bool force, Rect& touched) override;
  Rect TapAlpha(Vec2 point) override;
  void SaveState() override;
  void RestoreState() override;
  void ForgetState() override;

 private:
  bool Masks() const { return alphaMode_ >= 2; }
  void PrepareMaskBrush();

  StrokeContext& context_;
  int ownAlphaMode_ = 2, alphaMode_ = 2;  // as its preset has it, and now
  float alphaModeLevel_ = 0, wetOpacity_ = 0.5f;
  bool alphaFlushed_ = false;
  struct Factors {
    int source, destination;
  };
  std::optional<Factors> ownFactors_;  // of the first brush, while it draws masks
};

}  // namespace engine
