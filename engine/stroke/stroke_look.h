#pragma once
// How the drawing layer lays paint onto its layer. Wet paint keeps its own look until it is dry, whatever tool has been
// taken up meanwhile.

#include <array>
#include <string>

#include "engine/brush/preset.h"
#include "engine/layers/layer.h"

namespace engine {

constexpr int kInk = 6;  // a compositing mode of strokes alone: multiplies, but no channel gets darker than the paint

struct StrokeLook {
  std::string tool;  // file name of the preset up to its first dot: "watercolor"
  int compositingMode = Normal;
  float opacity = 1;
  bool wet = false;
  int alphaMode = 0;
  float alphaModeLevel = 0, alphaModeWetOpacity = 0.5f;
  bool erases = false;

  struct GrainLook {
    std::string texture;
    float factor = 0, gamma = 1, rotation = 0;
    int mode = 0;
  };
  std::array<GrainLook, 3> grains;

  // How it dries.
  bool driesAtOnce = false;
  std::string dryGrains;  // pictures for grain 1, which wet paint gets only then; one is chosen
  bool darkensEdges = false, hasSecondBand = false;
  DarkenEdges darkenEdges[2];

  // Whether paint that has been wet before looks the same with both.
  bool ShowsWetPaintLike(const StrokeLook&) const;
  void ApplyTo(Layer& drawingLayer, const Layer* backdrop, Layer* alphaLayer) const;
};

}  // namespace engine
