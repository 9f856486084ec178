#include "sharing/dialogs/push_offer.h"

#include "services/app.h"

namespace {
constexpr int kLaunchesBefore = 3;
constexpr double kLookAgain = 5;  // seconds
}  // namespace

PushOffer& PushOffer::shared() { return app().shared<PushOffer>(); }

void PushOffer::registerForNotifications() {
  if (hasOffered_ || app().defaults.integerForKey("sessionCount") < kLaunchesBefore) return;
  if (isDrawing()) return loop().after(kLookAgain, this, "offer", [this] { registerForNotifications(); });
  hasOffered_ = true;
  offered();
}

// Deleting is no sharing, and the community's form is still open when its activity ends.
void PushOffer::shareDidEnd(const QString& activityType, bool completed) {
  if (completed && !activityType.endsWith(".trash") && !activityType.endsWith(".community")) registerForNotifications();
}
