#pragma once
// A stroke as the engine gets it: finger or stylus data, each millisecond once, and every group closed and every
// borrowed eraser given back on each way out.

#include "ui/canvas/touch_sampler.h"

class QuilloraView;

class EngineStroke {
 public:
  explicit EngineStroke(QuilloraView& view) : view_(view) {}
  bool hasBegun() const { return begun_; }

  // What every stroke and tap needs before it: earlier work done, the right layer, an eraser if this touch erases.
  // False: this touch does nothing.
  bool prepare(const QuilloraTouch& sample);
  void begin(const QuilloraTouch& sample, QPointF at);
  void move(const QuilloraTouch& sample, QPointF at);
  void end(const QuilloraTouch& sample, QPointF at);
  // The same stroke anew as a straight line: what was drawn goes.
  void redrawAsLine(const QuilloraTouch& start, QPointF from, const QuilloraTouch& current, QPointF to);

  // Ways out: `finish` keeps the paint, `discard` takes it back as if it had never been.
  void finish();
  void discard(const QuilloraTouch& sample, QPointF at);

 private:
  void loadEraser();
  void unloadEraser();
  void openGroup();
  void closeGroup();
  qint64 freeMillisecond(qint64 timestamp);

  QuilloraView& view_;
  qint64 lastTimestamp_ = 0;
  bool begun_ = false, groupOpen_ = false, eraserLoaded_ = false;
};
