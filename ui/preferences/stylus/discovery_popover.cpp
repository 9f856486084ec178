#include "ui/preferences/stylus/discovery_popover.h"

#include "kit/controls/alert.h"
#include "kit/controls/widgets.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/common/look.h"
#include "ui/preferences/stylus/action_list.h"

using Discovery = DiscoveryPopoverViewController;

namespace {

const QString kWacom = "Wacom Stylus", kJaJa = "Hex3 JaJa", kAdonit = "Adonit Jot Touch";
constexpr int kDisconnectRow = 4;

JotStylusManager& adonit() { return JotStylusManager::sharedInstance(); }
WacomManager& wacom() { return WacomManager::getManager(); }
JaJaControlConnection& jaja() { return JaJaControlConnection::shared(); }

void turnOffKitsExcept(ConnectedStylus kept) {
  if (kept != ConnectedStylus::JaJa && jaja().started()) jaja().stop();
  if (kept != ConnectedStylus::Adonit && adonit().isEnabled()) adonit().disable();
  if (const auto device = wacom().getSelectedDevice()) wacom().deselectDevice(*device);
}

Ref<Label> makeLines(const QString& text, const QFont& font, QRectF frame) {
  auto label = make<Label>(frame);
  label->setLook({.font = font, .alignment = Qt::AlignCenter, .lines = 0});
  label->setText(text);
  return label;
}

}  // namespace

// --- The kits -------------------------------------------------------------------------------------------------------

void Discovery::select(ConnectedStylus stylus) {
  chosen_ = stylus;
  QuilloraInfoSettings::shared().connectedStylus = int(stylus);
  app().defaults.set("QuilloraInfoConnectedStylus", int(stylus));
  turnOffKitsExcept(stylus);
  switch (stylus) {
    case ConnectedStylus::Wacom:
      return startWacom();
    case ConnectedStylus::JaJa:
      return startJaJa();
    case ConnectedStylus::Adonit:
      return startAdonit();
    case ConnectedStylus::None:
      return report({});
  }
}

void Discovery::startWacom() {
  showWaiting(wacom().isAvailable());
  wacom().registerForNotifications(this);
  wacom().startDeviceDiscovery();
}

void Discovery::startJaJa() {
  jaja().delegate = this;
  if (!jaja().started())
    if (const auto error = jaja().start()) qWarning("JaJa starts with error: %s", error->text.c_str());
  if (jaja().signalAvailable())
    report(kJaJa);
  else
    showWaiting(jaja().isAvailable());
}

void Discovery::startAdonit() {
  showWaiting(adonit().isAvailable());
  app().notices.observe(JotStylusManager::kDidChangeConnectionStatus, this, "adonit",
                        [this](const Notice&) { jotConnectionChange(); });
  adonit().setUnconnectedPressure(JotStylusManager::kUnconnectedPressure);
  adonit().enable();
}

void Discovery::jotConnectionChange() {
  if (adonit().isStylusConnected() || adonit().connectionStatus() == JotStylusManager::Status::Pairing) report(kAdonit);
}

void Discovery::deviceConnected(const WacomDevice& device) {
  if (reported_) return;
  wacom().selectDevice(device);
  report(device.name);
}

void Discovery::discoveryStatePoweredOff() {
  make<QuilloraAlertView>(tr("Bluetooth Power"), tr("You must turn on Bluetooth in Settings"))->button(tr("OK")).show();
}

void Discovery::jajaControlSignalRestored() { report(kJaJa); }

void Discovery::report(const QString& name) {
  if (std::exchange(reported_, true)) return;
  delegate->discoveryViewControllerDidSelect(*this, name);
  loop().after(0, this, "dismiss", [this] { dismissPopoverOf(*this); });  // it may be just appearing
}

void Discovery::onViewWillAppear() {
  reported_ = false;
  chosen_ = ConnectedStylus::None;
  const int last = QuilloraInfoSettings::shared().connectedStylus;
  const bool resumes =
      onlyConnectedStylus_ && last >= int(ConnectedStylus::Wacom) && last <= int(ConnectedStylus::Adonit);
  if (resumes)
    select(ConnectedStylus(last));
  else
    showList();
}

void Discovery::onViewWillDisappear() {
  switch (std::exchange(chosen_, ConnectedStylus::None)) {
    case ConnectedStylus::Wacom:
      wacom().stopDeviceDiscovery();
      wacom().deregisterForNotifications(this);
      return report(wacom().getSelectedDevice().value_or(WacomDevice()).name);
    case ConnectedStylus::JaJa:
      if (jaja().delegate == this) jaja().delegate = nullptr;
      if (!jaja().signalAvailable()) jaja().stop();
      return report(jaja().signalAvailable() ? kJaJa : QString());
    case ConnectedStylus::Adonit:
      app().notices.forget(this);
      if (!reported_ && !adonit().isStylusConnected()) adonit().disable();  // one that is pairing may finish
      return report(adonit().isStylusConnected() ? kAdonit : QString());
    case ConnectedStylus::None:
      return;
  }
}

// --- The view -------------------------------------------------------------------------------------------------------

void Discovery::loadView() { setView(make<View>(QRectF(0, 0, kListWidth, kListRow * (kDisconnectRow + 2) + 4))); }

void Discovery::clear() {
  for (auto& part : QList(view().subviews())) part->removeFromSuperview();
}

void Discovery::showList() {
  clear();
  addListCaption(view(), tr("Wireless stylus"));
  addListRow(view(), 0, kWacom, false, [this] { select(ConnectedStylus::Wacom); });
  addListRow(view(), 1, kJaJa, false, [this] { select(ConnectedStylus::JaJa); });
  addListRow(view(), 2, kAdonit, false, [this] { select(ConnectedStylus::Adonit); });
  view().addSubview(makeHairline({0, kListRow * kDisconnectRow, kListWidth, 1}));
  addListRow(view(), kDisconnectRow, tr("Disconnect"), false, [this] { select(ConnectedStylus::None); });
}

void Discovery::showWaiting(bool kitIsThere) {
  clear();
  const QRectF title(12, 12, kListWidth - 24, 44), text(12, 56, kListWidth - 24, kitIsThere ? 56 : 116);
  view().addSubview(makeLines(kitIsThere ? tr("Connecting") : tr("No stylus found"), systemFont(17, 600), title));
  view().addSubview(makeLines(kitIsThere ? tr("Set your Stylus\nto Pairing Mode.")
                                         : tr("This stylus can't be paired on this device. The pen of a drawing tablet "
                                              "works without pairing."),
                              systemFont(15), text));
  if (kitIsThere) {
    auto spinner = make<Spinner>();
    spinner->setCenter({kListWidth / 2, 146});
    view().addSubview(spinner);
    spinner->start();
  }
  if (onlyConnectedStylus_ || !kitIsThere)
    addListRow(view(), kDisconnectRow, kitIsThere ? tr("Disconnect") : tr("Close"), false,
               [this] { select(ConnectedStylus::None); });
}
