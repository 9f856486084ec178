#pragma once
// The list of the styluses that need a kit. Choosing one starts its kit and waits for an answer; leaving before that
// releases the kit again.

#include "ui/canvas/stylus/stylus_kits.h"

// Stored as these numbers, which are not those of the stylus types.
enum class ConnectedStylus { None, Wacom, JaJa, Adonit };

class DiscoveryPopoverViewController : public Controller, public WacomListener, public JaJaControlDelegate {
 public:
  using DidSelect = std::function<void(const QString& name)>;  // once; empty: none
  // `onlyConnectedStylus`: the stylus of the last time is looked for at once.
  explicit DiscoveryPopoverViewController(DidSelect didSelect, bool onlyConnectedStylus = false);

  void select(ConnectedStylus stylus);

  void deviceDiscovered(const WacomDevice& device) override { deviceConnected(device); }
  void deviceConnected(const WacomDevice& device) override;
  void discoveryStatePoweredOff() override;
  void jajaControlSignalRestored() override;

  void loadView() override;

 protected:
  void onViewWillAppear() override;
  void onViewWillDisappear() override;

 private:
  void startWacom();
  void startJaJa();
  void startAdonit();
  void report(const QString& name);
  void showList();
  void showWaiting(bool kitIsThere);
  void clear();

  DidSelect didSelect_;
  const bool onlyConnectedStylus_;
  ConnectedStylus chosen_ = ConnectedStylus::None;
  bool reported_ = false;
};
