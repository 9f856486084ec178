#pragma once
// How a layer's settings are shown, in its row and in its options alike.

#include <QColor>
#include <QImage>
#include <QString>

#include "engine/blend_mode.h"

enum class LayerBlend { Normal = 0, Multiply = 1, Screen = 2 };  // those on offer, by the engine's numbers

// Imported drawings know many more modes. They are shown as normal, and stay as they are until the user chooses one.
inline LayerBlend layerBlendOfMode(BlendMode mode) {
  constexpr BlendMode kMultiplyOfTools{5};
  if (mode == BlendMode::Multiply || mode == kMultiplyOfTools) return LayerBlend::Multiply;
  return mode == BlendMode::Screen ? LayerBlend::Screen : LayerBlend::Normal;
}

inline QString blendIcon(LayerBlend blend) {
  return blend == LayerBlend::Multiply ? "ql20.blending.darken.32"
         : blend == LayerBlend::Screen ? "bt.layer.screen"
                                       : "ql20.blending.normal.32";
}

// What a layer's picture lies on: its paper, or a shade beside it where white paint would be lost on white.
QColor groundOfPicture(const QImage& picture, const QColor& paper);

inline QString hiddenIcon(bool hidden) { return hidden ? "Hidden" : "Visible"; }

inline QString alphaLockIcon(bool locked) {
  return locked ? "tips.universel/bt.lock.transparence.on.png" : "tips.universel/bt.lock.transparence.off.png";
}
