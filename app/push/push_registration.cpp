#include "app/push/push_registration.h"

#include "services/bundle_info.h"
#include "services/network/addresses.h"
#include "services/network/network.h"
#include "services/replaceable.h"
#include "services/settings.h"

namespace {
const QString kToken = "remoteNotificationsDeviceToken", kVersionSent = "remoteNotificationsDeviceTokenVersionSent";
constexpr int kLaunchesBeforeOffer = 3;
}  // namespace

PushService& pushService() { return currentService<PushService>(); }

void PushRegistration::offer() {
  if (app().defaults.integerForKey("sessionCount") >= kLaunchesBeforeOffer) registerForNotifications();
}

bool PushRegistration::isRegisteredForNotifications() const {
  return app().defaults.stringForKey(kVersionSent) == versionNumber(app().bundle);
}

void PushRegistration::registerForNotifications() {
  if (!settings().isSet("push/server") || isRegisteredForNotifications()) return;
  if (app().defaults.value(kToken).isValid()) return sendDeviceToken();
  pushService().registerForRemoteNotifications([self = Weak<PushRegistration>(this)](const QByteArray& token) {
    if (!self) return;
    app().defaults.set(kToken, token);
    app().defaults.synchronize();
    self->sendDeviceToken();
  });
}

// A token that isn't accepted stays, and is sent again the next time.
void PushRegistration::sendDeviceToken() {
  const QString token = app().defaults.value(kToken).toByteArray().toHex(), version = versionNumber(app().bundle);
  const QUrl address = addressBelow(settings().address("push/server"), "/notifications/add_device.php",
                                    {{"app", "quillora"}, {"token", token}, {"version", version}});
  network().send({.address = address, .sizeLimit = 4096}, [version](const HttpReply& reply) {
    if (!reply.ok() || reply.body != "ok") return;
    app().defaults.set(kVersionSent, version);
    app().defaults.remove(kToken);
    app().defaults.synchronize();
  });
}
