#pragma once
// What the tool boxes set for the lasso fill and the gradient.

#include <QColor>
#include <QList>
#include <QString>

#include "engine/engine.h"

struct FillSettings {
  QStringList grains;         // up to three; each may name several pictures, joined by ':'
  QList<float> grainFactors;  // one for each grain; missing: 1
  QList<int> grainModes;      // missing: 0
  QString edgePreset;         // draws the outline: "fill.pastel"
  float opacity = 1;          // also of the gradient
  float rotation = 0;         // radians, added to the canvas view's own
  float scale = 0.6f;

  // The scale as sliders and the engine see it.
  float calibratedScale() const;
  void setCalibratedScale(float value) { scale = (value - 0.2f) / 1.3f; }

  std::vector<FillGrain> engineGrains() const;  // under "patterns/"
};

struct GradientSettings {
  enum Kind { LinearFading, RadialFading, LinearTwoColors, RadialTwoColors, Halftone };
  int index = LinearFading;
  QColor color = Qt::black;  // of the fading kinds and the halftone
  QColor startColor = Qt::black, endColor = Qt::white;
};
