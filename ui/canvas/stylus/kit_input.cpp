#include "ui/canvas/stylus/kit_input.h"

#include "ui/canvas/quillora_view.h"
#include "ui/canvas/stylus/stylus_state.h"

KitInput::KitInput(QuilloraView& canvas, Receivers receivers) : canvas_(canvas), receivers_(std::move(receivers)) {
  JotStylusManager::sharedInstance().registerView(canvas, this);
  TouchManager::GetTouchManager().registerView(canvas);
  WacomManager::getManager().registerForNotifications(this);
}

void KitInput::send(QuilloraTouch::State state, const JotStroke& stroke) {
  const auto& kit = JotStylusManager::sharedInstance();
  receivers_.jotSample({
      .state = state,
      .point = stroke.location * canvas_.contentScaleFactor(),
      .timestamp = qint64(stroke.timestamp * 1000),
      .pressureEnabled = kit.stylusSupportsPressureSensitivity() && QuilloraStylusState::shared().pressureEnabled,
      .pressure = QuilloraTouch::curvedPressure(stroke.pressure),
      .stylus = kit.stylusSupportsAltitudeAngle() ? QuilloraTouch::Pen : QuilloraTouch::PressureFinger,
      .altitudeAngle = float(stroke.altitudeAngle),
  });
}

void KitInput::stylusEvent(const WacomStylusEvent& event) {
  const auto device = WacomManager::getManager().getSelectedDevice();
  if (event.type != WacomStylusEvent::PressureChange || !device) return;
  const double range = device->maximumPressure - device->minimumPressure;
  receivers_.wacomPressure(range > 0 ? std::clamp((event.pressure - device->minimumPressure) / range, 0.0, 1.0) : 1);
}

bool isTouchFromStylus(const Ref<Touch>& touch) {
  return touch->kind() == TouchKind::Pen || (QuilloraStylusState::shared().stylusType == StylusType::Wacom &&
                                             TouchManager::GetTouchManager().getTouches().contains(touch));
}

bool isRestingHand(const Ref<Touch>& touch) {
  constexpr double kPalmRadius = 60;  // points
  return QuilloraStylusState::shared().isStylusConnected() && !isTouchFromStylus(touch) &&
         touch->majorRadius() > kPalmRadius;
}

bool isTouchRejected(const Ref<Touch>& touch) {
  const StylusType type = QuilloraStylusState::shared().stylusType;
  return (type == StylusType::Jot || type == StylusType::Wacom) && !isTouchFromStylus(touch);
}
