#pragma once
// All that a brush, its filter and its animator know of the engine while a stroke is drawn.
// The renderer fills it in; a test fills it in by hand and needs no renderer.

#include <cstdint>
#include <functional>
#include <numbers>
#include <random>
#include <string>
#include <vector>

#include "engine/brush/color_map.h"
#include "engine/brush/stamp_batch.h"
#include "engine/geometry.h"

namespace engine {

// The input sample that is being drawn.
struct PenSample {
  std::int64_t time = 0;  // milliseconds
  bool hasPressure = false;
  float pressure = 0;
  bool hasTilt = false;  // a stylus that tells how it is held
  float altitude = std::numbers::pi_v<float> / 2;
  Vec2 azimuth{1, 0};  // unit vector
};

// At least 1: devices repeat times, and hosts invent some that lie behind.
inline float MillisecondsSince(std::int64_t then, const PenSample& now) {
  return now.time > then ? static_cast<float>(now.time - then) : 1;
}

class Layer;

struct StrokeContext {
  PenSample input;
  std::int64_t now = 0;  // milliseconds of the same clock, where the host tells it

  Vec2 contentScale{1, 1};         // drawable pixels in a canvas point
  float viewRotation = 0;          // radians, clockwise: how the hand sees the canvas
  int currentLayer = 0;            // index of the layer that the stroke will reach
  bool strokeIsWet = false;        // undried paint lies on the sheet
  bool drawingLayerIsWet = false;  // the drawing layer holds wet paint
  float currentSpeed = 0;          // canvas points a second

  bool erases = false;                              // the tool, whatever it is, takes paint away
  std::vector<Rect>* measured = nullptr;            // brushes only tell where they would paint
  bool colorBlending = true;                        // brushes pick up paint from the sheet
  std::function<std::vector<Vec2>(Vec2)> mapPoint;  // a ruler's answer: where a stamp is drawn; none: where it is

  // Layers that some kinds of brush read. Set before a stroke or tap begins.
  Layer* drawingLayer = nullptr;
  const Layer* current = nullptr;     // the one that the stroke will reach
  const Layer* background = nullptr;  // the document's lowest
  std::string paper;                  // its paper's file name

  ColorMap colorMap;
  StampBatch stamps;       // of the visible stroke
  StampBatch alphaStamps;  // of the alpha layer
  std::mt19937 random;     // dab pictures, tilt scatter and taps; strokes have generators of their own
};

}  // namespace engine
