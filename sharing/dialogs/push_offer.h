#pragma once
// Decides when the user is offered push notifications: not in the first launches, once a launch at most, and never in
// the middle of a stroke.

#include <QString>

#include "services/base.h"

class PushOffer : public Object {
 public:
  static PushOffer& shared();

  std::function<bool()> isDrawing = [] { return false; };
  Signal<> offered;  // the application's delegate then registers the device

  void registerForNotifications();
  void shareDidEnd(const QString& activityType, bool completed);  // of the share sheet

 private:
  bool hasOffered_ = false;
};
