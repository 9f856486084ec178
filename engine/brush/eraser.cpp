#include "engine/brush/eraser.h"

#include "engine/layers/layer_stack.h"

namespace engine {
namespace {

constexpr int kMultiply = 2;  // alpha mode: the paint, here paper, shows where the stroke is

}  // namespace

void Eraser::Prepare() {
  if (!context_.strokeIsWet && !own_) return;
  DabSettings* const looks[]{&brush.dab, &brush.tap};
  const auto paint = [&](int i, const Paint& with) {
    looks[i]->color = {with.color.r, with.color.g, with.color.b, looks[i]->color.a};
    looks[i]->blendSrcFactor = with.blendSrcFactor, looks[i]->blendDstFactor = with.blendDstFactor;
  };
  const auto own = [&](int i) { return Paint{looks[i]->color, looks[i]->blendSrcFactor, looks[i]->blendDstFactor}; };
  if (!own_) own_ = {own(0), own(1)};
  for (int i = 0; i < 2; ++i)
    paint(i, context_.strokeIsWet ? Paint{{1, 1, 1, 1}, GL_ZERO, GL_ONE_MINUS_SRC_COLOR} : (*own_)[i]);
  if (!context_.strokeIsWet) own_.reset();
}

void Eraser::BeginStroke(Vec2 start) {
  Prepare();
  brush.BeginStroke(start);
}
Rect Eraser::StrokeSegment(const Segment& segment) { return ErasesPaint() ? brush.StrokeSegment(segment) : Rect(); }
bool Eraser::FlushSegment(bool force, Rect& touched) {
  if (ErasesPaint()) return brush.FlushSegment(force, touched);
  PaintPaper(touched);
  return true;
}
Rect Eraser::Tap(Vec2 point) {
  if (ErasesPaint()) return brush.Tap(point);
  PaintPaper(tapped_);
  return tapped_;
}

int Eraser::GetAlphaMode(bool) const { return ErasesPaint() ? 0 : kMultiply; }

Rect Eraser::TapAlpha(Vec2 point) {
  Prepare();
  return tapped_ = brush.Tap(point);
}

void Eraser::PaintPaper(const Rect& touched) {
  if (!target_ || touched.IsEmpty()) return;
  const Layer* sheet = target_->GetAuxiliaryLayer();
  const Vec2 scale = context_.contentScale;
  const Scissored only(PixelsOf(*target_, touched, {0, 0, target_->width() / scale.x, target_->height() / scale.y}));
  target_->FillWithPaperOf(sheet ? *sheet : *target_);
}

}  // namespace engine
