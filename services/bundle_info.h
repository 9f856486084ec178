#pragma once
// Name and version of the application, as assets/Info.plist tells them.

#include "services/bundle.h"

inline QString infoString(const Bundle& bundle, const QString& key, const QString& otherwise = {}) {
  const QVariant value = bundle.info(key);
  return value.typeId() == QMetaType::QString ? value.toString() : otherwise;
}

inline QString appName(const Bundle& bundle) { return infoString(bundle, "CFBundleName", "Unknown App"); }
inline QString versionNumber(const Bundle& bundle) { return infoString(bundle, "CFBundleShortVersionString"); }
inline QString buildNumber(const Bundle& bundle) { return infoString(bundle, "CFBundleVersion"); }
inline bool tollenVersion(const Bundle& bundle) { return bundle.info("TollenEdition").toBool(); }  // of two editions
inline QString versionAndBuild(const Bundle& bundle) { return versionNumber(bundle) + '(' + buildNumber(bundle) + ')'; }
