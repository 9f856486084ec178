#include "engine/stroke/stroke_look.h"

#include <tuple>

namespace engine {

bool StrokeLook::ShowsWetPaintLike(const StrokeLook& other) const {
  const auto shape = [](const StrokeLook& look) {
    return std::tie(look.compositingMode, look.alphaMode, look.alphaModeLevel, look.alphaModeWetOpacity,
                    look.darkensEdges, look.hasSecondBand, look.darkenEdges[0], look.darkenEdges[1]);
  };
  return shape(*this) == shape(other);
}

void StrokeLook::ApplyTo(Layer& layer, const Layer* backdrop, Layer* alphaLayer) const {
  layer.SetAuxiliaryLayer(backdrop);  // first: an alpha mode needs one
  layer.SetAlphaMode(alphaMode, alphaLayer);
  layer.SetAlphaModeLevel(alphaModeLevel);
  layer.SetAlphaModeWetOpacity(alphaModeWetOpacity);
  layer.SetCompositingMode(compositingMode);
  layer.SetOpacity(opacity);
  layer.SetWet(wet);
  layer.SetEraser(erases);
  for (int i = 0; i < 3; ++i) {
    layer.SetGrainTexture(i, grains[i].texture);
    Grain& grain = layer.grain(i);
    grain.factor = grains[i].factor, grain.gamma = grains[i].gamma;
    grain.rotation = grains[i].rotation, grain.mode = grains[i].mode;
  }
}

}  // namespace engine
