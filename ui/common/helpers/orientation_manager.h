#pragma once
// How the device is held, and how it was before. A desktop's screen doesn't turn, so there it stays as it began.

#include "services/app.h"

enum class DeviceOrientation { Unknown, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight, FaceUp, FaceDown };

inline constexpr const char* kOrientationDidChange = "QuilloraOrientationManagerOrientationDidChange";

class QuilloraOrientationManager {
 public:
  static QuilloraOrientationManager& sharedManager() { return app().shared<QuilloraOrientationManager>(); }

  DeviceOrientation currentOrientation() const { return current_; }
  DeviceOrientation previousOrientation() const { return previous_; }
  void setPreviousOrientation(DeviceOrientation orientation) { previous_ = orientation; }

  void setCurrentOrientation(DeviceOrientation orientation) {
    if (orientation == current_) return;
    previous_ = std::exchange(current_, orientation);
    app().notices.post({kOrientationDidChange});
  }

  // Only ways in which the interface can be shown count.
  void orientationDidChange(DeviceOrientation held) {
    using enum DeviceOrientation;
    if (held == Portrait || held == LandscapeLeft || held == LandscapeRight ||
        (held == PortraitUpsideDown && !app().device.isPhone()))
      setCurrentOrientation(held);
  }

 private:
  DeviceOrientation previous_ = DeviceOrientation::Unknown;
  DeviceOrientation current_ = app().device.isPhone() ? DeviceOrientation::Portrait : DeviceOrientation::LandscapeLeft;
};
