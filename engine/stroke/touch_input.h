#pragma once
// Touches become the points of a stroke: kept with their pressure and tilt until the next frame, then smoothed by the
// preset's filter.

#include <deque>
#include <vector>

#include "engine/brush/brush_base.h"
#include "engine/brush/input_filters.h"
#include "engine/host.h"
#include "engine/stroke/stroke_context.h"

namespace engine {

class DrawingRenderer;

struct InputPoint {
  Vec2 position;  // canvas points
  PenSample sample;
};

class TouchInput {
 public:
  explicit TouchInput(DrawingRenderer& renderer) : renderer_(renderer) {}

  // Positions as they come from the host: view pixels.
  void OnTouchBegan(const PenSample& sample, float x, float y, bool isStylus);
  void OnTouchMoved(const PenSample& sample, float x, float y);
  void OnTouchEnded(const PenSample& sample, float x, float y);
  void Tap(float x, float y);
  void CancelStroke();
  void SetRuler(EngineRuler ruler);

  bool InProgress() const { return inProgress_; }  // a stroke is being drawn
  bool TapPending() const { return tapPending_; }
  bool ProcessPoint();  // one input point through animator and filter into strokePoints; false when there was none
  void Clear();         // the stroke or tap is done

  // Of a stroke that begins. One that is led by what comes next isn't held back: only its corners are rounded.
  void ResetFilter(bool isLed);
  // How far the stroke's positions may lie beside those that were meant, in canvas points. 0: they don't.
  float Tremor() const;
  std::vector<Segment> Segments() const;  // that lead through the points to draw

  // Canvas points to draw. The frame's renderer takes them; the last one stays as the next segment's start.
  std::vector<Vec2> strokePoints;
  Vec2 hand;                                      // of the newest of them, before the filter: canvas points
  bool strokeBegan = false, strokeEnded = false;  // since the last frame
  Vec2 touchPoint, strokeStart;                   // view points
  Vec2 tapPoint;                                  // canvas points
  float reach = 0;                                // how far the stroke has come from its start, view points
  float grain = 1;  // the finest step that the stroke's device has told, view points: a mouse knows whole pixels

 private:
  // False when the sample can't be used: repeated, or not a position at all.
  bool Accept(PenSample sample, float x, float y);
  bool ReachEnd();
  InputFilter* Filter();
  std::vector<Vec2> MapThroughRuler(const EngineRuler& ruler, Vec2 canvasPoint) const;

  DrawingRenderer& renderer_;
  std::deque<InputPoint> pending_;
  bool inProgress_ = false, tapPending_ = false;
  bool isLed_ = false;
  Chaikin corners_;
  PenSample last_;  // the newest sample
};

}  // namespace engine
