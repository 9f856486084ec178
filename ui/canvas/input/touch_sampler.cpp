#include "ui/canvas/input/touch_sampler.h"

#include <cmath>

#include "engine/engine.h"
#include "kit/window/surface.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/canvas/stylus/kit_input.h"
#include "ui/canvas/stylus/stylus_state.h"

namespace {

struct LastAzimuth {  // kept from stroke to stroke
  QPointF vector{1, 0};
};

// The styluses of the kits tell all the force that they can feel, of which a hand uses the middle. The driver of a
// tablet has fitted it to the hand already. Who has chosen a range keeps it.
void fitRangeToTablet() {
  auto& defaults = app().defaults;
  if (defaults.boolForKey("tabletPressureRange")) return;
  defaults.set("tabletPressureRange", true);
  auto& settings = QuilloraInfoSettings::shared();
  const QuilloraInfoSettings shipped;
  if (settings.minimumPressure != shipped.minimumPressure || settings.maximumPressure != shipped.maximumPressure)
    return;
  settings.minimumPressure = 0;
  settings.maximumPressure = 100;
  defaults.set("QuilloraInfoMinimumPressure", 0.);
  defaults.set("QuilloraInfoMaximumPressure", 100.);
}

bool isUnit(QPointF v) { return std::abs(std::hypot(v.x(), v.y()) - 1) < 1e-3; }

}  // namespace

QPointF azimuthStep(QPointF from, QPointF to) {
  if (!isUnit(to)) return from;
  const double dot = QPointF::dotProduct(from, to);
  if (dot >= 1) return to;
  QPointF across = to - from * dot;
  const double length = std::hypot(across.x(), across.y());
  if (length < 1e-6) return dot > 0 ? to : from;
  across /= length;
  const double angle = std::acos(std::max(dot, -1.0)) * 0.1;
  return from * std::cos(angle) + across * std::sin(angle);
}

void TouchSampler::initStylus() { stylus_ = app().device.forceTouch; }

QPointF TouchSampler::pointOf(const Touch& touch) const {
  return touch.locationInView(&view_) * view_.contentScaleFactor();
}

QPointF TouchSampler::startOf(const Touch& touch) const {
  return touch.startLocationInView(&view_) * view_.contentScaleFactor();
}

QuilloraTouch TouchSampler::touchFromUITouch(const Ref<Touch>& touch) {
  QuilloraTouch s;
  s.touch = touch;
  s.point = pointOf(*touch);
  s.timestamp = qint64(touch->timestamp() * 1000);
  const Phase phase = touch->phase();
  s.state = phase == Phase::Began                                ? QuilloraTouch::Began
            : phase == Phase::Ended || phase == Phase::Cancelled ? QuilloraTouch::Ended
                                                                 : QuilloraTouch::Moved;
  s.pressureEnabled = QuilloraStylusState::shared().pressureEnabled;
  const bool feelsForce = touch->maximumForce() > 0;
  const double force = feelsForce ? touch->force() / touch->maximumForce() : 0;
  double raw = 0;
  auto& azimuth = app().shared<LastAzimuth>().vector;
  if (touch->kind() == TouchKind::Pen) {
    const QPointF measured = touch->azimuthUnitVectorInView(&view_);
    if (!stylus_) {
      fitRangeToTablet();
      stylus_ = true;
      if (s.state == QuilloraTouch::Moved) s.state = QuilloraTouch::Began;
      if (isUnit(measured)) azimuth = measured;
    } else {
      azimuth = azimuthStep(azimuth, measured);
    }
    raw = force;
    s.pressureEnabled = s.pressureEnabled && feelsForce;
    s.stylus = QuilloraTouch::Pen;
    s.altitudeAngle = float(touch->altitudeAngle());
    s.eraser = touch->eraser();
  } else if (isTouchFromStylus(touch)) {
    if (s.state != QuilloraTouch::Ended && !std::exchange(stylus_, true)) s.state = QuilloraTouch::Began;
    const auto device = WacomManager::getManager().getSelectedDevice();
    raw = kitPressure_;
    s.pressureEnabled = s.pressureEnabled && device && device->givesPressure();
    s.point = TouchManager::GetTouchManager().stylusTouchLocation() * view_.contentScaleFactor();
    s.stylus = QuilloraTouch::PressureFinger;
  } else if (stylus_ && app().device.forceTouch && !isTouchRejected(touch)) {
    raw = force;
    s.stylus = QuilloraTouch::PressureFinger;
  }
  s.pressure = QuilloraTouch::curvedPressure(raw);
  s.azimuthVector = azimuth;
  return s;
}

FingerAction fingerAction(const QuilloraTouch& sample) {
  const auto& settings = QuilloraInfoSettings::shared();
  auto chosen = [](int action) { return action == 1 || action == 2 ? FingerAction(action) : FingerAction::Nothing; };
  if (Engine_HasSticker()) return FingerAction::Draw;
  if (sample.eraser) return chosen(settings.eraserAction);
  if (sample.stylus != QuilloraTouch::Finger) return FingerAction::Draw;
  if (QuilloraStylusState::shared().stylusType == StylusType::None) return FingerAction::Draw;
  if (sample.touch && sample.touch->kind() == TouchKind::Mouse) return FingerAction::Draw;  // no hand rests on it
  return chosen(settings.fingerAction);
}

bool isStylusConnected(const QuilloraTouch& sample) {
  if (Engine_HasSticker()) return false;
  if (sample.stylus != QuilloraTouch::PressureFinger) return sample.stylus == QuilloraTouch::Pen;
  switch (QuilloraStylusState::shared().stylusType) {
    case StylusType::Jot:
      return JotStylusManager::sharedInstance().isStylusConnected();
    case StylusType::Wacom:
      return WacomManager::getManager().isADeviceSelected();
    default:
      return QuilloraInfoSettings::shared().touch3D;
  }
}
