#pragma once
// What the interface's sliders for size, opacity and texture do to a preset's brush and animators: they scale the
// values that the preset came with.

#include <optional>
#include <vector>

#include "engine/brush/preset.h"

namespace engine {

class BrushSliders {
 public:
  BrushSliders() = default;
  explicit BrushSliders(const Preset& preset);

  float GetSize() const;  // canvas points
  void SetSize(float x);
  void SetWidth(float canvasPoints);  // so that GetSize() answers this
  void SetAlpha(float x);
  float GetAlpha() const;  // as the preset has it, 0 to 1
  bool HasTexture() const { return texture_.has_value(); }
  float GetTexture() const { return texture_ ? textureValue_ : 0; }
  void SetTexture(float x);

  // The way over which the end of a stroke may still change, canvas points. 0: it doesn't.
  float TailLength() const { return tailLength_; }

 private:
  // An animator with its values as loaded.
  struct Animated {
    Speed* animator;
    float fromValue, toValue, fromPressureValue, toPressureValue, startValue;
    float tapValue;  // of the brush it drives
  };
  Animated Capture(Speed* animator) const;
  Brush* TargetOf(const Speed* animator) const;
  bool IsDriven(const Speed* animator) const;

  BrushBase* brush_ = &BrushBase::None();
  PresetSettings settings_;
  std::vector<Animated> widths_, alphas_;
  std::optional<Animated> texture_;
  float textureValue_ = 0, tailLength_ = 0;
  float ownWidth_ = 0;  // of a brush that has one, as loaded
};

}  // namespace engine
