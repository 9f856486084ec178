#pragma once
// The makers' kits for styluses that talk by radio or by sound, as far as we call them. The desktop has none of them:
// these base classes are kits that can't look for a device and never find one. A pen that the window system knows
// needs no kit; its touches come through the window.

#include <optional>

#include "kit/controller.h"
#include "kit/window/window.h"

// --- Adonit: the kit delivers whole strokes of its own --------------------------------------------------------------

struct JotStroke {
  QPointF location;      // points, in the registered view
  double timestamp = 0;  // seconds
  double pressure = 0;   // 0 to 1
  double altitudeAngle = 0;
};

struct JotStrokeDelegate {
  virtual ~JotStrokeDelegate() = default;
  virtual void jotStylusStrokeBegan(const JotStroke&) {}
  virtual void jotStylusStrokeMoved(const JotStroke&) {}
  virtual void jotStylusStrokeEnded(const JotStroke&) {}
  virtual void jotStylusStrokeCancelled(const JotStroke& stroke) { jotStylusStrokeEnded(stroke); }
  virtual void jotSuggestsToDisableGestures() {}
  virtual void jotSuggestsToEnableGestures() {}
};

class JotStylusManager {
 public:
  enum class Status { Off, Scanning, Pairing, Connected, Disconnected };
  struct Shortcut {
    QString title, key;
    std::function<void()> action;
  };
  struct PressToConnectLook {
    QFont font;
    QColor primaryColor, secondaryColor;
  };
  static constexpr const char* kDidChangeConnectionStatus = "jotStylusManagerDidChangeConnectionStatus";  // a notice
  static constexpr int kUnconnectedPressure = 2047;

  static JotStylusManager& sharedInstance();
  virtual ~JotStylusManager() = default;

  virtual bool isAvailable() const { return false; }
  virtual void enable() {}
  virtual void disable() {}
  virtual bool isEnabled() const { return false; }
  virtual void stopDiscovery() {}
  virtual void disconnectStylus() {}
  virtual void setUnconnectedPressure(int) {}
  virtual Status connectionStatus() const { return Status::Off; }
  bool isStylusConnected() const { return connectionStatus() == Status::Connected; }
  virtual bool stylusSupportsPressureSensitivity() const { return false; }
  virtual bool stylusSupportsAltitudeAngle() const { return false; }
  virtual int writingStyle() const { return 1; }  // 0 to 5

  virtual void registerView(View&, Delegate<JotStrokeDelegate>) {}
  virtual void addShortcutOptionButton1Default(Shortcut) {}
  virtual void addShortcutOptionButton2Default(Shortcut) {}
  virtual void classifyAdonitDeviceIdentificationForEvent(const QList<Window::Input>&) {}

  // The kit's own screens, or none. It words the first one through `translate` whenever it sets a text.
  virtual Ref<Controller> pressToConnectViewController(const PressToConnectLook&,
                                                       std::function<QString(const QString&)> /*translate*/) {
    return {};
  }
  virtual Ref<Controller> writingStyleViewController() { return {}; }
};

// --- Wacom: the kit says which touch is the stylus, and sends its pressure apart ------------------------------------

struct WacomDevice {
  QString name;
  bool supportsPressure = false;
  double minimumPressure = 0, maximumPressure = 0;
  bool givesPressure() const { return supportsPressure || minimumPressure == maximumPressure; }  // then a constant one
};

struct WacomStylusEvent {
  enum Type { PressureChange = 0, ButtonPressed, ButtonReleased };
  Type type = PressureChange;
  double pressure = 0;  // in the device's range
  int button = 0;       // 1 or 2
};

struct WacomListener {
  virtual ~WacomListener() = default;
  virtual void deviceDiscovered(const WacomDevice&) {}
  virtual void deviceConnected(const WacomDevice&) {}
  virtual void discoveryStatePoweredOff() {}
  virtual void stylusEvent(const WacomStylusEvent&) {}
};

class WacomManager {
 public:
  static WacomManager& getManager();
  virtual ~WacomManager() = default;

  virtual bool isAvailable() const { return false; }
  virtual void registerForNotifications(Weak<WacomListener>) {}
  virtual void deregisterForNotifications(const WacomListener*) {}
  virtual void startDeviceDiscovery() {}
  virtual void stopDeviceDiscovery() {}
  virtual std::optional<WacomDevice> getSelectedDevice() const { return {}; }
  bool isADeviceSelected() const { return getSelectedDevice().has_value(); }
  virtual void selectDevice(const WacomDevice&) {}
  virtual void deselectDevice(const WacomDevice&) {}
};

enum class Handedness { Unknown, Right, Left, RightUpward, RightDownward, LeftUpward, LeftDownward };

class TouchManager {
 public:
  static TouchManager& GetTouchManager();
  virtual ~TouchManager() = default;

  virtual void registerView(View&) {}
  virtual Touches getTouches() const { return {}; }           // those that are the stylus
  virtual QPointF stylusTouchLocation() const { return {}; }  // of its tip: points, in the registered view
  virtual void setTouchRejectionEnabled(bool) {}
  Handedness getHandedness() const { return handedness_; }
  virtual void setHandedness(Handedness handedness) { handedness_ = handedness; }

 private:
  Handedness handedness_ = Handedness::Right;
};

// --- JaJa: one connection that listens for the stylus's signal ------------------------------------------------------

struct JaJaControlDelegate {
  virtual ~JaJaControlDelegate() = default;
  virtual void jajaControlSignalRestored() {}
};

class JaJaControlConnection {
 public:
  static JaJaControlConnection& shared();
  virtual ~JaJaControlConnection() = default;

  Delegate<JaJaControlDelegate> delegate;
  virtual bool isAvailable() const { return false; }
  virtual bool started() const { return false; }
  [[nodiscard]] virtual std::optional<Error> start() { return Error{"JaJa", 1, "There is no kit for this stylus."}; }
  virtual void stop() {}
  virtual bool signalAvailable() const { return false; }
};
