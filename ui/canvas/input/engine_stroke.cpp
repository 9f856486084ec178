#include "ui/canvas/input/engine_stroke.h"

#include <cmath>

#include "engine/engine.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/tools.h"

void EngineStroke::flush() {
  if (Engine_RequestFlush()) view_.display();
}

bool EngineStroke::prepare(const QuilloraTouch& sample) {
  const FingerAction action = fingerAction(sample);
  if (action == FingerAction::Nothing) return false;
  flush();
  if (action == FingerAction::Erase) loadEraser();
  guaranteeLayerIndex();
  return true;
}

void EngineStroke::guaranteeLayerIndex() {
  const int layer = QuilloraEngineWrapper::sharedInstance().currentLayerIndex();
  if (layer != Engine_GetCurrentLayerIndex()) Engine_SetCurrentLayerIndex(layer);
}

void EngineStroke::openCalligraphyGroup() {
  if (groupOpen_ || Engine_HasSticker()) return;
  if (!toolOf(view_.quilloraDelegate->presetNameOfView(view_)).driesWithStroke) return;
  groupOpen_ = true;
  Engine_OpenUndoGroup();
  view_.display();
}

void EngineStroke::closeCalligraphyGroup() {
  if (!std::exchange(groupOpen_, false)) return;
  QuilloraEngineWrapper::sharedInstance().dryIfNeededWithCompletion([view = Weak<QuilloraView>(&view_)] {
    Engine_CloseUndoGroup();
    if (view) view->display();
  });
}

void EngineStroke::begin(const QuilloraTouch& sample, QPointF at) {
  openCalligraphyGroup();
  QuilloraEngineWrapper::sharedInstance().cancelScheduledDry();
  lastTimestamp_ = sample.timestamp;
  send(sample, at, Engine_OnTouchBegan,
       [&](auto... rest) { Engine_OnStylusTouchBegan(lastTimestamp_, sample.stylus == QuilloraTouch::Pen, rest...); });
  begun_ = true;
}

void EngineStroke::move(const QuilloraTouch& sample, QPointF at) {
  takeFreeMillisecond(sample.timestamp);
  send(sample, at, Engine_OnTouchMoved, [&](auto... rest) { Engine_OnStylusTouchMoved(lastTimestamp_, rest...); });
}

void EngineStroke::end(const QuilloraTouch& sample, QPointF at) {
  takeFreeMillisecond(sample.timestamp);
  send(sample, at, Engine_OnTouchEnded, [&](auto... rest) { Engine_OnStylusTouchEnded(lastTimestamp_, rest...); });
}

// The pen's other end can be set to draw "without pressure".
template <class Plain, class Stylus>
void EngineStroke::send(const QuilloraTouch& s, QPointF at, Plain plain, Stylus stylus) {
  const bool plainEnd = s.eraser && fingerAction(s) == FingerAction::Draw;
  if (isStylusConnected(s) && s.pressureEnabled && !plainEnd)
    stylus(float(at.x()), float(at.y()), s.pressure, s.altitudeAngle, float(s.azimuthVector.x()),
           float(s.azimuthVector.y()));
  else
    plain(lastTimestamp_, float(at.x()), float(at.y()));
}

// The engine takes one sample a millisecond; fast pens and short lines bring more.
void EngineStroke::takeFreeMillisecond(qint64 timestamp) {
  lastTimestamp_ = timestamp > lastTimestamp_ ? timestamp : lastTimestamp_ + 1;
}

// Of a line that was straight from its begin.
Pace EngineStroke::usualPace() const {
  const double zoom = view_.quilloraFrame().width() / view_.sceneSize().width();
  return {1400 * view_.contentScaleFactor() * std::pow(zoom, Engine_GetZoomExponent()), 0.5f};
}

void EngineStroke::redraw(const QuilloraTouch& start, QPointF from, const Moves& moves) {
  Engine_CancelStroke();
  begin(start, from);
  for (const Move& next : moves) move(next.sample, next.at);
}

void EngineStroke::redrawAsLine(QuilloraTouch start, QPointF from, QuilloraTouch current, QPointF to,
                                std::optional<Pace> pace) {
  constexpr int kMostSteps = 300;  // a slow hand takes long, and the line is drawn anew whenever its end moves
  const auto [speed, pressure] = pace.value_or(usualPace());
  const double seconds = std::hypot(to.x() - from.x(), to.y() - from.y()) / speed;
  const int steps = int(std::clamp(seconds * 60, 2.0, double(kMostSteps)));
  start.pressure = current.pressure = pressure;
  Engine_CancelStroke();
  begin(start, from);
  for (int i = 1; i <= steps; ++i) {
    current.timestamp = start.timestamp + qint64(seconds * 1000 * i / steps);
    move(current, from + (to - from) * i / steps);
  }
}

void EngineStroke::finish(bool dryAtOnce) {
  view_.drawFrame();
  closeCalligraphyGroup();
  if (dryAtOnce) {
    flush();
    Engine_Dry();
  } else if (begun_) {
    QuilloraEngineWrapper::sharedInstance().scheduleDry();
  }
  release();
}

void EngineStroke::discard() {
  if (begun_) {
    Engine_CancelStroke();
    QuilloraEngineWrapper::sharedInstance().scheduleDry();  // what was wet before
  }
  if (std::exchange(groupOpen_, false)) Engine_CloseUndoGroup();
  view_.drawFrame();
  release();
}

void EngineStroke::release() {
  begun_ = false;
  unloadEraser();
}

// --- The eraser that a finger or the pen's other end borrows ---------------------------------------------------------

void EngineStroke::loadEraser() {
  if (std::exchange(eraserLoaded_, true)) return;
  brushErases_ = Engine_GetEraseMode();
  Engine_LoadPreset(view_.quilloraDelegate->viewNeedsEraserPreset(view_).path().toStdString(), {});
  view_.drawFrame();
}

void EngineStroke::unloadEraser() {
  if (!std::exchange(eraserLoaded_, false)) return;
  auto& delegate = view_.quilloraDelegate;
  Engine_LoadPreset(delegate->presetNameOfView(view_).path().toStdString(), delegate->loadPresetHandlerOfView(view_));
  view_.drawFrame();
  if (brushErases_) Engine_SetEraseMode(1);  // a loaded brush paints
}
