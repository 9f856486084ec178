#include "engine/brush/dual.h"

namespace engine {
namespace {

constexpr int kHardMixAlone = 1, kHardMix = 3;  // alpha modes
constexpr int kLastWhiteMode = 9;               // above it the mask brings colours of its own

}  // namespace

Dual::Dual(StrokeContext& context) : brush0(context), brush1(context), context_(context) {}

// Of a preset without a mask the level is that of the first brush's texture: the contrast slider works for textured
// tools, too. A lock or the eraser, which take the mask away for a while, don't change whose it is.
void Dual::SetAlphaModeLevel(float level) {
  (ownAlphaMode_ == 0 ? brush0.texture.strokeAlphaModeLevel : alphaModeLevel_) = level;
}
float Dual::GetAlphaModeLevel() const {
  return ownAlphaMode_ == 0 ? brush0.GetTextureStrokeAlphaModeLevel() : alphaModeLevel_;
}

// A single touch and dry paint need no mask.
int Dual::GetAlphaMode(bool tap) const {
  if (!tap || context_.drawingLayerIsWet) return alphaMode_;
  return alphaMode_ == kHardMix ? kHardMixAlone : 0;
}

void Dual::PrepareMaskBrush() {
  brush0.SelectStampBuffers(Masks() ? context_.alphaStamps : context_.stamps);
  brush1.SelectStampBuffers(context_.stamps);
  DabSettings& dab = brush0.dab;
  if (!Masks()) {
    if (ownFactors_) dab.blendSrcFactor = ownFactors_->source, dab.blendDstFactor = ownFactors_->destination;
    ownFactors_.reset();
    return;
  }
  if (brush0.stroke.blendFunc != GL_FUNC_ADD) return;
  if (!ownFactors_) ownFactors_ = {dab.blendSrcFactor, dab.blendDstFactor};
  const bool white = alphaMode_ <= kLastWhiteMode;
  if (white) dab.color = {1, 1, 1, dab.color.a};
  dab.blendSrcFactor = GL_ONE;
  dab.blendDstFactor = white ? GL_ONE_MINUS_SRC_COLOR : GL_ONE_MINUS_SRC_ALPHA;
}

void Dual::BeginStroke(Vec2 start) {
  alphaFlushed_ = false;
  PrepareMaskBrush();
  brush0.BeginStroke(start);
  if (Masks()) brush1.BeginStroke(start);
}

bool Dual::FlushSegment(bool force, Rect& touched) {
  return Masks() ? brush1.FlushSegment(force || alphaFlushed_, touched) : brush0.FlushSegment(force, touched);
}

void Dual::EndStroke() {
  brush0.EndStroke();
  if (Masks()) brush1.EndStroke();
}

Rect Dual::StrokeSegmentAlpha(const Segment& segment) { return brush0.StrokeSegment(segment); }

bool Dual::FlushSegmentAlpha(bool force, Rect& touched) { return alphaFlushed_ = brush0.FlushSegment(force, touched); }

// Wet paint keeps its mask until it dries, so a dot needs one as well.
Rect Dual::TapAlpha(Vec2 point) {
  if (!Masks() || !context_.drawingLayerIsWet) return {};
  PrepareMaskBrush();
  return brush0.Tap(point);
}

void Dual::SetShader(std::string_view name) {
  brush0.SetShader(name);
  brush1.SetShader(name);
}

void Dual::SetColor(const Color& color) {
  brush0.SetColor(color);
  brush1.SetColor(color);
}

void Dual::SetStrokeState(const StrokeState& state) {
  if (state.size() < 2) return;
  brush0.SetStrokeState({state[0]});
  brush1.SetStrokeState({state[1]});
}
StrokeState Dual::GetStrokeState() const { return {brush0.GetStrokeState()[0], brush1.GetStrokeState()[0]}; }

void Dual::SaveState() {
  if (Masks()) brush1.SaveState();
  brush0.SaveState();
}
void Dual::RestoreState() {
  if (Masks()) brush1.RestoreState();
  brush0.RestoreState();
}
void Dual::ForgetState() {
  if (Masks()) brush1.ForgetState();
  brush0.ForgetState();
}

}  // namespace engine
