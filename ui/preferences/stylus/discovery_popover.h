#pragma once
// The list of the styluses that need a kit. Choosing one starts its kit and waits for an answer; leaving before that
// releases the kit again.

#include "ui/canvas/stylus/stylus_kits.h"

// Stored as these numbers, which are not those of the stylus types.
enum class ConnectedStylus { None, Wacom, JaJa, Adonit };

class DiscoveryPopoverViewController;

struct DiscoveryPopoverViewControllerDelegate {
  virtual ~DiscoveryPopoverViewControllerDelegate() = default;
  // Once each time the list is shown; without a name no stylus was found.
  virtual void discoveryViewControllerDidSelect(DiscoveryPopoverViewController&, const QString& /*name*/) {}
};

class DiscoveryPopoverViewController : public Controller, public WacomListener, public JaJaControlDelegate {
 public:
  // `onlyConnectedStylus`: the stylus of the last time is looked for at once.
  explicit DiscoveryPopoverViewController(bool onlyConnectedStylus = false)
      : onlyConnectedStylus_(onlyConnectedStylus) {}
  Delegate<DiscoveryPopoverViewControllerDelegate> delegate;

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
  void jotConnectionChange();
  void report(const QString& name);
  void showList();
  void showWaiting(bool kitIsThere);
  void clear();

  const bool onlyConnectedStylus_;
  ConnectedStylus chosen_ = ConnectedStylus::None;
  bool reported_ = false;
};
