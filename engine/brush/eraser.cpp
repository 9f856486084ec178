#include "engine/brush/eraser.h"

#include "engine/layer.h"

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
bool Eraser::FlushSegment(bool force, Rect& touched) { return !ErasesPaint() || brush.FlushSegment(force, touched); }
Rect Eraser::Tap(Vec2 point) { return ErasesPaint() ? brush.Tap(point) : Rect(); }

int Eraser::GetAlphaMode(bool) const { return ErasesPaint() ? 0 : kMultiply; }

Rect Eraser::TapAlpha(Vec2 point) {
  Prepare();
  return brush.Tap(point);
}

void Eraser::CompositeStrokeLayer(Layer& target) {
  if (ErasesPaint()) return;
  const Layer* backdrop = target.GetAuxiliaryLayer();
  const Layer& sheet = backdrop ? *backdrop : target;
  const TexturePtr paper =
      sheet.GetPaperTextureName().empty() ? nullptr : Texture::Load(sheet.GetPaperTextureName(), Wrap::Repeat);
  Tile tile;
  if (paper)  // pictures have two pixels a point
    tile = {0, 0, context_.contentScale.x * static_cast<float>(paper->width()) / 2,
            context_.contentScale.y * static_cast<float>(paper->height()) / 2};
  target.Fill(paper.get(), sheet.GetClearColor(), tile);
}

}  // namespace engine
