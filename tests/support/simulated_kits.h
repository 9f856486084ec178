#pragma once
// Stylus kits with a device that a test holds: replaceService<JotStylusManager, SimulatedJot>().

#include "services/replaceable.h"
#include "ui/canvas/stylus/stylus_kits.h"

struct SimulatedJot : JotStylusManager {
  Status status = Status::Off;
  bool enabled = false, feelsPressure = true;
  int classified = 0;
  Delegate<JotStrokeDelegate> strokes;
  Shortcut button1;

  void become(Status next) {
    status = next;
    app().notices.post({kDidChangeConnectionStatus});
  }

  bool isAvailable() const override { return true; }
  void enable() override { enabled = true; }
  void disable() override { enabled = false; }
  bool isEnabled() const override { return enabled; }
  void disconnectStylus() override {
    if (isStylusConnected()) become(Status::Disconnected);
  }
  Status connectionStatus() const override { return status; }
  bool stylusSupportsPressureSensitivity() const override { return feelsPressure; }
  void registerView(View&, Delegate<JotStrokeDelegate> delegate) override { strokes = delegate; }
  void addShortcutOptionButton1Default(Shortcut shortcut) override { button1 = std::move(shortcut); }
  void classifyAdonitDeviceIdentificationForEvent(const QList<Window::Input>&) override { ++classified; }
  Ref<Controller> pressToConnectViewController(const PressToConnectLook&,
                                               std::function<QString(const QString&)>) override {
    return make<Controller>();
  }
};

struct SimulatedWacom : WacomManager {
  std::optional<WacomDevice> selected;
  bool discovering = false;
  std::vector<Weak<WacomListener>> listeners;

  void tell(const std::function<void(WacomListener&)>& what) {
    for (auto& listener : std::vector(listeners))
      if (listener) what(*listener);
  }

  bool isAvailable() const override { return true; }
  void registerForNotifications(Weak<WacomListener> listener) override { listeners.push_back(listener); }
  void deregisterForNotifications(const WacomListener* listener) override { std::erase(listeners, listener); }
  void startDeviceDiscovery() override { discovering = true; }
  void stopDeviceDiscovery() override { discovering = false; }
  std::optional<WacomDevice> getSelectedDevice() const override { return selected; }
  void selectDevice(const WacomDevice& device) override { selected = device; }
  void deselectDevice(const WacomDevice&) override { selected.reset(); }
};

struct SimulatedTouchManager : TouchManager {
  Touches stylusTouches;
  QPointF offset;  // from the touch to the tip

  Touches getTouches() const override { return stylusTouches; }
  QPointF stylusTouchLocation() const override { return stylusTouches.first()->locationInView(nullptr) + offset; }
};

struct SimulatedJaJa : JaJaControlConnection {
  bool running = false, signal = false;

  bool isAvailable() const override { return true; }
  bool started() const override { return running; }
  std::optional<Error> start() override {
    running = true;
    return {};
  }
  void stop() override { running = false; }
  bool signalAvailable() const override { return signal; }
};
