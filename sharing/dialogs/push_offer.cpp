#include "sharing/dialogs/push_offer.h"

#include "services/app.h"

namespace {
constexpr double kLookAgain = 5;  // seconds
}  // namespace

PushOffer& PushOffer::shared() { return app().shared<PushOffer>(); }

void PushOffer::registerForNotifications() {
  if (isDrawing()) return loop().after(kLookAgain, this, "offer", [this] { registerForNotifications(); });
  offered();
}

// Deleting is no sharing, and the community's form is still open when its activity ends.
void PushOffer::shareDidEnd(const QString& activityType, bool completed) {
  if (completed && !activityType.endsWith(".trash") && !activityType.endsWith(".community")) registerForNotifications();
}
