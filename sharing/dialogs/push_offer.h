#pragma once
// A share that has arrived is a good moment to offer push notifications, though not in the middle of a stroke.

#include <QString>

#include "services/base.h"

class PushOffer : public Object {
 public:
  static PushOffer& shared();

  std::function<bool()> isDrawing = [] { return false; };
  Signal<> offered;  // the application's delegate decides whether the user is asked

  void registerForNotifications();
  void shareDidEnd(const QString& activityType, bool completed);  // of the share sheet
};
