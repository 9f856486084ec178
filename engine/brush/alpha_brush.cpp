#include "engine/brush/alpha_brush.h"

#include "engine/fill/flood_fill.h"
#include "engine/layers/layer.h"

namespace engine {

void AlphaBrush::SetTextureName(const std::string& name) {
  if (name == textureName_) return;
  textureName_ = name;
  picture_ = Texture::Load(name, Wrap::Repeat);
}

void AlphaBrush::BeginStroke(Vec2 start) {
  if (target_) FillAround(start, *target_);
  brush.BeginStroke(start);
}

Rect AlphaBrush::TapAlpha(Vec2 point) {
  Layer* mask = context_.drawingLayer ? context_.drawingLayer->GetAuxiliaryAlphaLayer() : nullptr;
  if (!mask) return {};
  const auto& regions = context_.drawingLayer->GetMaskLayer();
  const Layer* source = regions ? regions.get() : context_.current;
  if (!source) return {};

  const int width = source->width(), height = source->height();
  const float scaleX = context_.contentScale.x / static_cast<float>(context_.drawingLayer->width());
  const float scaleY = context_.contentScale.y / static_cast<float>(context_.drawingLayer->height());
  const auto region =
      flood_fill::Find(source->RowReader(), width, height, point.x * scaleX * width, point.y * scaleY * height);
  if (width == mask->width() && height == mask->height()) {
    mask->WriteMask(region.pixels);
  } else {
    Layer white(width, height);
    white.WriteMask(region.pixels);
    mask->CopyPixels(white);
  }
  return {0, 0, static_cast<float>(mask->width()) / context_.contentScale.x,
          static_cast<float>(mask->height()) / context_.contentScale.y};
}

void AlphaBrush::FillAround(Vec2 start, Layer& target) {
  if (context_.strokeIsWet || !picture_) return;
  const auto fraction = [this] { return static_cast<float>((context_.random() >> 8) % 1001) / 1000; };
  const float width = static_cast<float>(picture_->width()), height = static_cast<float>(picture_->height());
  const float x = start.x * context_.contentScale.x + width * (0.33f * fraction() - 0.5f);
  const float y = start.y * context_.contentScale.y + height * (0.33f * fraction() - 0.5f);
  float tint = 1;
  if (noisy) {
    const float draw = 3 * fraction();
    tint = draw < 1 ? 0.85f : draw < 2 ? 1 : 1.15f;
  }
  target.Fill(picture_.get(), {tint, tint, tint, 1}, {-x, -y, width, height});
}

}  // namespace engine
