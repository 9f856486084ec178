#include "ui/preferences/stylus/stylus_pairing.h"

#include "services/app.h"
#include "ui/canvas/stylus/stylus_kits.h"
#include "ui/canvas/stylus/stylus_state.h"
#include "ui/common/look.h"

namespace {
JotStylusManager& adonit() { return JotStylusManager::sharedInstance(); }
QuilloraStylusState& state() { return QuilloraStylusState::shared(); }

QString pairingText(const QString& kitText) {
  return kitText == "Hold Jot's Tip Here" ? tr("Press stylus tip to pair") : tr(kitText);
}
}  // namespace

StylusPairing::StylusPairing() {
  app().notices.observe(JotStylusManager::kDidChangeConnectionStatus, this, "adonit",
                        [this](const Notice&) { jotConnectionDidChange(); });
}

Ref<Controller> StylusPairing::pairAdonit() {
  if (adonitPairing_ || !adonit().isAvailable()) return adonitPairing_;
  adonitPairing_ = adonit().pressToConnectViewController({systemFont(17), colorNamed("ink"), colorNamed("accent.text")},
                                                         pairingText);
  adonit().setUnconnectedPressure(JotStylusManager::kUnconnectedPressure);
  adonit().enable();
  return adonitPairing_;
}

void StylusPairing::jotConnectionDidChange() {
  if (adonit().connectionStatus() == JotStylusManager::Status::Disconnected) state().releaseStylus(StylusType::Jot);
  if (adonit().isStylusConnected() && state().stylusType != StylusType::Jot) state().setCurrentStylus(StylusType::Jot);
}

void StylusPairing::unpairAdonit() {
  adonitPairing_ = nullptr;
  adonit().disconnectStylus();
  adonit().stopDiscovery();
  adonit().disable();
  state().releaseStylus(StylusType::Jot);
}

void StylusPairing::unpairWacom() {
  auto& wacom = WacomManager::getManager();
  if (const auto device = wacom.getSelectedDevice()) wacom.deselectDevice(*device);
  wacom.stopDeviceDiscovery();
  state().releaseStylus(StylusType::Wacom);
}

void StylusPairing::unpairApple() { state().releaseStylus(StylusType::Pen); }

void StylusPairing::unpairAll() {
  unpairAdonit();
  unpairWacom();
  unpairApple();
}

void StylusPairing::takeWhatWasDiscovered() {
  const bool wacom = WacomManager::getManager().isADeviceSelected();
  if (wacom) TouchManager::GetTouchManager().setTouchRejectionEnabled(state().palmRejection);
  const StylusType found = wacom                          ? StylusType::Wacom
                           : adonit().isStylusConnected() ? StylusType::Jot
                                                          : StylusType::None;
  const bool penStays = found == StylusType::None && state().stylusType == StylusType::Pen;
  if (found != state().stylusType && !penStays) state().setCurrentStylus(found);
}
