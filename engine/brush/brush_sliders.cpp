#include "engine/brush/brush_sliders.h"

#include <algorithm>

#include "engine/brush/brush.h"
#include "engine/brush/dual.h"
#include "engine/brush/pixelator.h"
#include "engine/brush/smudge.h"

namespace engine {
namespace {

float Clamp01(float x) { return std::clamp(x, 0.f, 1.f); }
float Lerp(float from, float to, float x) { return from + x * (to - from); }
float At(Range range, float x) { return Lerp(range.min, range.max, x); }

// The brush that an animator changes, unless it is one of another kind.
Brush* TargetOf(const Speed* animator) { return dynamic_cast<Brush*>(animator->object); }

// The opacity slider drives one of two brushes.
bool IsDriven(BrushBase* brush, const Speed* animator, AlphaDynamicTarget target) {
  const auto* dual = dynamic_cast<Dual*>(brush);
  if (!dual) return true;
  return animator->object == (target == AlphaDynamicTarget::Brush1 ? &dual->brush1 : &dual->brush0);
}

}  // namespace

BrushSliders::BrushSliders(const Preset& preset) : brush_(preset.brush.get()), settings_(preset.settings) {
  textureValue_ = settings_.speedTextureRatio;
  if (const auto* smudge = dynamic_cast<Smudge*>(brush_)) smudgeWidth_ = smudge->GetWidth();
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

BrushSliders::Animated BrushSliders::Capture(Speed* a) const {
  const Brush* brush = TargetOf(a);
  const float tap = !brush ? 0 : a->key == Key::BrushWidth ? brush->tapWidth : brush->tap.color.a;
  return {a, a->speed.fromValue, a->speed.toValue, a->pressure.fromValue, a->pressure.toValue, a->startValue, tap};
}

float BrushSliders::GetSize() const {
  if (const auto* smudge = dynamic_cast<Smudge*>(brush_)) return smudge->GetWidth();
  if (const auto* pixelator = dynamic_cast<Pixelator*>(brush_)) return pixelator->width;
  const auto leaves = brush_ ? brush_->GetLeafBrushes() : std::vector<Brush*>();
  const float jitter = leaves.empty() ? 0 : leaves[0]->dab.jitter.position;
  const float width = !widths_.empty() ? (widths_[0].animator->speed.fromValue + widths_[0].animator->speed.toValue) / 2
                      : leaves.empty() ? 0
                                       : leaves[0]->GetBrushWidth();
  return width * (1 + jitter / 2);
}

void BrushSliders::SetSize(float x) {
  if (auto* pixelator = dynamic_cast<Pixelator*>(brush_)) {
    pixelator->width = std::max(x, 1.f);  // in points, not a share of a range
    return;
  }
  const float w = At(settings_.brushWidth, x);
  if (auto* smudge = dynamic_cast<Smudge*>(brush_)) return smudge->SetWidth(w * smudgeWidth_);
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
  if (dynamic_cast<Pixelator*>(brush_)) return SetSize(canvasPoints);
  SetSize(0);
  const float thinnest = GetSize();
  SetSize(1);
  if (const float widest = GetSize(); widest > thinnest) SetSize((canvasPoints - thinnest) / (widest - thinnest));
}

void BrushSliders::SetAlpha(float x) {
  const float alpha = Clamp01(At(settings_.brushAlpha, x));
  for (const Animated& loaded : alphas_) {
    if (!IsDriven(brush_, loaded.animator, settings_.alphaDynamicSetting)) continue;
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
    if (IsDriven(brush_, loaded.animator, settings_.alphaDynamicSetting))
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
