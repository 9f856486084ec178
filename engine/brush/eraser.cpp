#include "engine/brush/eraser.h"

#include <tuple>

#include "engine/layer.h"

namespace engine {
namespace {

constexpr int kMultiply = 2;  // alpha mode: the paint, here paper, shows where the stroke is

}  // namespace

void Eraser::Prepare() {
  if (context_.strokeIsWet) {
    if (!own_) own_.emplace(brush.dab, brush.tap);
    for (DabSettings* look : {&brush.dab, &brush.tap}) {
      look->color = {1, 1, 1, look->color.a};
      look->blendSrcFactor = GL_ZERO, look->blendDstFactor = GL_ONE_MINUS_SRC_COLOR;
    }
  } else if (own_) {
    std::tie(brush.dab, brush.tap) = *std::exchange(own_, {});
  }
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
