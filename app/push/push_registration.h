#pragma once
// Makes this device known to the maker's notification server ("push/server").

#include <QByteArray>

#include "services/base.h"

// What a platform with pushed messages gives. A desktop has none, and this base class says so.
class PushService {
 public:
  virtual ~PushService() = default;
  // Asks the user's leave for badges, sounds and alerts first, if need be. No token, no call.
  virtual void registerForRemoteNotifications(std::function<void(const QByteArray& token)> /*didRegister*/) {}
  virtual void setBadgeNumber(int) {}
};
PushService& pushService();  // of the current app

class PushRegistration : public Object {
 public:
  void offer();  // at a good moment; taken up once the user has come back a few times
  void registerForNotifications();
  bool isRegisteredForNotifications() const;  // the server has accepted a token for this version

 private:
  void sendDeviceToken();
};
