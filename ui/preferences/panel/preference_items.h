#pragma once
// The rows of the preferences page. They are data: assets/InfoPanelPreferences.plist.

#include <QList>
#include <QVariant>

#include "services/app.h"

struct PreferenceItem {
  enum class Type { Switch, Slider, Popup };
  Type type = Type::Switch;
  QString title, subtitle;  // keys of texts
  QString preference;       // key of the user defaults
};

struct PreferenceSection {
  QString title;
  QList<PreferenceItem> rows;
};

// Sections and rows that say "tollen", and don't exclude the device; no "debug" sections, no rows of unknown type.
QList<PreferenceSection> preferenceItemsFrom(const QVariant& plist, Idiom idiom);
const QList<PreferenceSection>& preferenceItems();  // of the current app, read once
