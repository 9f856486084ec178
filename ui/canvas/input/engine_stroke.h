#pragma once
// A stroke as the engine gets it: with or without stylus data, each millisecond once. On every way out its undo group
// is closed and a borrowed eraser is given back.

#include "ui/canvas/input/hand_pace.h"
#include "ui/canvas/input/touch_sampler.h"

class QuilloraView;

class EngineStroke {
 public:
  explicit EngineStroke(QuilloraView& view) : view_(view) {}
  bool hasBegun() const { return begun_; }

  // Before every stroke and tap: earlier work done, the right layer, an eraser if this touch erases. False: this touch
  // does nothing.
  bool prepare(const QuilloraTouch& sample);
  void begin(const QuilloraTouch& sample, QPointF at);
  void move(const QuilloraTouch& sample, QPointF at);
  void end(const QuilloraTouch& sample, QPointF at);
  // The stroke anew; what was drawn so far goes.
  struct Move {
    QuilloraTouch sample;
    QPointF at;
  };
  using Moves = QList<Move>;
  void redraw(const QuilloraTouch& start, QPointF from, const Moves& moves);
  // As a straight line, evenly drawn at the hand's own pace, where it has one.
  void redrawAsLine(QuilloraTouch start, QPointF from, QuilloraTouch current, QPointF to, std::optional<Pace> pace);

  // The ways out. finish() keeps the paint, discard() takes it back as if it had never been.
  void finish(bool dryAtOnce);
  void discard();
  void release();  // after a tap

 private:
  template <class Plain, class Stylus>
  void send(const QuilloraTouch& sample, QPointF at, Plain plain, Stylus stylus);
  void takeFreeMillisecond(qint64 timestamp);
  Pace usualPace() const;
  void flush();
  void guaranteeLayerIndex();  // the engine works on the layer that the panel shows
  void loadEraser();
  void unloadEraser();
  void openCalligraphyGroup();
  void closeCalligraphyGroup();

  QuilloraView& view_;
  qint64 lastTimestamp_ = 0;
  bool begun_ = false, groupOpen_ = false;
  bool eraserLoaded_ = false, brushErases_ = false;  // the borrowed eraser; what the user's own brush did before it
};
