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

void afterStroke(std::function<void()> call) {
  constexpr double kLookAgain = 0.5;  // seconds
  if (!PushOffer::shared().isDrawing()) return call();
  loop().after(kLookAgain, nullptr, nullptr, [call = std::move(call)] { afterStroke(call); });
}
