#pragma once
// A share that has arrived is a good moment to offer push notifications, though not in the middle of a stroke.

#include "sharing/dialogs/posted_badge.h"

class PushOffer : public Object {
 public:
  static PushOffer& shared();

  std::function<bool()> isDrawing = [] { return false; };
  Signal<> offered;  // the application's delegate decides whether the user is asked
  QuilloraSharingPostedType registrationType = QuilloraSharingPostedType::Other;  // how the last drawing left the sheet

  void registerForNotifications();
  void shareDidEnd(const QString& activityType, bool completed);  // of the share sheet
};

void afterStroke(std::function<void()> call);  // at once, unless the user is drawing
