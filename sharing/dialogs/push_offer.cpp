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

void PushOffer::shareDidEnd(const QString& activityType, bool completed) {
  using Posted = QuilloraSharingPostedType;
  static const QMap<QString, Posted> types{{"mail", Posted::Mail},
                                           {"copy", Posted::Copied},
                                           {"instagram", Posted::Instagram},
                                           {"community", Posted::Community}};
  const QString type = activityType.section('.', -1);
  if (type == "trash") return;  // that is no sharing
  registrationType = types.value(type, Posted::Other);
  // The community's form is still open when its activity ends.
  if (completed && registrationType != Posted::Community) registerForNotifications();
}
