#include "engine/brush/brush_sliders.h"

#include <algorithm>

#include "engine/brush/brush.h"

namespace engine {
namespace {

float Clamp01(float x) { return std::clamp(x, 0.f, 1.f); }
float Lerp(float from, float to, float x) { return from + x * (to - from); }
float At(Range range, float x) { return Lerp(range.min, range.max, x); }

}  // namespace

BrushSliders::BrushSliders(const Preset& preset) : settings_(preset.settings) {
  if (preset.brush) brush_ = preset.brush.get();
  textureValue_ = settings_.speedTextureRatio;
  ownWidth_ = brush_->GetWidth().value_or(0);
  for (Speed* animator : SpeedsOf(preset.animator.get())) {
    if (animator->key == Key::BrushWidth) {
      widths_.push_back(Capture(animator));
      tailLength_ = std::max(tailLength_, animator->endDistance);
    } else if (animator->key == Key::ColorA) {
      alphas_.push_back(Capture(animator));
    } else if (animator->key == Key::TextureBlendFactor) {
      texture_ = Capture(animator);
    }
  }
}

// The stamping brush that an animator changes; null: one of another kind.
Brush* BrushSliders::TargetOf(const Speed* animator) const {
  const auto leaves = brush_->GetLeafBrushes();
  const auto found = std::ranges::find(leaves, animator->object);
  return found == leaves.end() ? nullptr : *found;
}

// The opacity slider drives one of two brushes.
bool BrushSliders::IsDriven(const Speed* animator) const {
  const auto leaves = brush_->GetLeafBrushes();
  return leaves.size() < 2 || animator->object == leaves[settings_.alphaDynamicSetting == AlphaDynamicTarget::Brush1];
}

BrushSliders::Animated BrushSliders::Capture(Speed* a) const {
  const Brush* brush = TargetOf(a);
  const float tap = !brush ? 0 : a->key == Key::BrushWidth ? brush->tapWidth : brush->tap.color.a;
  return {a, a->speed.fromValue, a->speed.toValue, a->pressure.fromValue, a->pressure.toValue, a->startValue, tap};
}

float BrushSliders::GetSize() const {
  if (const auto own = brush_->GetWidth()) return *own;
  const auto leaves = brush_->GetLeafBrushes();
  const float jitter = leaves.empty() ? 0 : leaves[0]->dab.jitter.position;
  const float width = !widths_.empty() ? (widths_[0].animator->speed.fromValue + widths_[0].animator->speed.toValue) / 2
                      : leaves.empty() ? 0
                                       : leaves[0]->GetBrushWidth();
  return width * (1 + jitter / 2);
}

void BrushSliders::SetSize(float x) {
  if (brush_->IsSizedInPoints()) return brush_->SetWidth(x);
  const float w = At(settings_.brushWidth, x);
  brush_->SetWidth(w * ownWidth_);
  for (const Animated& loaded : widths_) {
    Speed& a = *loaded.animator;
    a.speed.fromValue = w * loaded.fromValue;
    a.speed.toValue = w * loaded.toValue;
    a.pressure.fromValue = w * loaded.fromPressureValue;
    a.pressure.toValue = w * loaded.toPressureValue;
    a.startValue = w * loaded.startValue;
    if (Brush* brush = TargetOf(&a)) {
      brush->SetBrushWidth(w * loaded.toValue);
      brush->tapWidth = w * loaded.tapValue;
    }
  }
}

void BrushSliders::SetWidth(float canvasPoints) {
  if (brush_->IsSizedInPoints()) return SetSize(canvasPoints);
  SetSize(0);
  const float thinnest = GetSize();
  SetSize(1);
  if (const float widest = GetSize(); widest > thinnest) SetSize((canvasPoints - thinnest) / (widest - thinnest));
}

void BrushSliders::SetAlpha(float x) {
  const float alpha = Clamp01(At(settings_.brushAlpha, x));
  for (const Animated& loaded : alphas_) {
    if (!IsDriven(loaded.animator)) continue;
    const float scale = loaded.toValue > 0 ? alpha / loaded.toValue : 1;
    Speed& a = *loaded.animator;
    a.speed.fromValue = Clamp01(scale * loaded.fromValue), a.speed.toValue = alpha;
    a.pressure.fromValue = Clamp01(scale * loaded.fromPressureValue);
    a.pressure.toValue = Clamp01(scale * loaded.toPressureValue);
    a.startValue = Clamp01(scale * loaded.startValue);
    if (Brush* brush = TargetOf(&a)) brush->dab.color.a = brush->tap.color.a = alpha;
  }
}

float BrushSliders::GetAlpha() const {
  const Range range = settings_.brushAlpha;
  for (const Animated& loaded : alphas_)
    if (IsDriven(loaded.animator))
      return range.max > range.min ? Clamp01((loaded.toValue - range.min) / (range.max - range.min)) : 1;
  return 0;
}

void BrushSliders::SetTexture(float x) {
  if (!texture_) return;
  textureValue_ = x = Clamp01(x);
  Speed& a = *texture_->animator;
  const auto minimum = [x](Range share, float height) { return Lerp(share.min * height, share.max * height, x); };
  a.pressure.toValue = At(settings_.pressureHeight, x);
  a.pressure.fromValue = minimum(settings_.pressureMinimumHeight, a.pressure.toValue);
  a.speed.toValue = At(settings_.speedHeight, x);
  a.speed.fromValue = minimum(settings_.speedMinimumHeight, a.speed.toValue);
}

}  // namespace engine
