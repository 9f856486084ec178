#pragma once
// Named events for whoever looks after an installation, and the random identifier that goes with them. Setting
// "analytics/address" is the user's consent. Without it nothing is sent, and the keyring, which might ask to be
// unlocked, is left alone.

#include <QDateTime>
#include <QVariantMap>

#include "services/base.h"

struct InstallInfo {
  enum State { FirstInstall, Reinstall, Installed };
  State state = Installed;
  QDateTime firstInstallDate;
};

class KWDataAnalytics : public Object {
 public:
  static KWDataAnalytics& shared();
  static bool isEnabled();

  void setUserProperty(const QString& name, const QVariant& value) { userProperties_[name] = value; }  // for all events
  // The default parameters are the application's version and the kind of device.
  void sendEvent(const QString& name, const QVariantMap& parameters = {}, bool removingDefault = false);

  // What is in the keyring outlives the application's folders. Its values are known once `done` has run.
  void readKeychain(std::function<void()> done);
  QString keychainID() const;  // empty until installInfo() has run once on this device
  bool didCheckIfHadPreviousVersion() const;
  void setDidCheckIfHadPreviousVersion();

  QString userID();
  InstallInfo installInfo();
  void resetIdentity();

 private:
  void post(const QString& name, const QVariantMap& parameters);
  QVariantMap userProperties_;
};
