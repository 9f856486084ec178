#include "ui/preferences/panel/preference_items.h"

#include "services/plist.h"

namespace {

const QStringList kTypes{"switch", "slider", "popup"};  // in the order of PreferenceItem::Type

bool isShown(const QVariantMap& entry, Idiom idiom) {
  return entry.value("tollen").toBool() && entry.value(idiom == Idiom::Phone ? "iphone" : "ipad", true).toBool();
}

struct BundledItems {
  explicit BundledItems(App& app)
      : sections(
            preferenceItemsFrom(readPlistFile(app.bundle.path("InfoPanelPreferences", "plist")), app.device.idiom)) {}
  const QList<PreferenceSection> sections;
};

}  // namespace

QList<PreferenceSection> preferenceItemsFrom(const QVariant& plist, Idiom idiom) {
  QList<PreferenceSection> sections;
  for (const QVariant& sectionValue : plist.toList()) {
    const QVariantMap section = sectionValue.toMap();
    if (!isShown(section, idiom) || section["debug"].toBool()) continue;
    sections.append({.title = section["title"].toString()});
    for (const QVariant& rowValue : section["rows"].toList()) {
      const QVariantMap row = rowValue.toMap();
      const qsizetype type = kTypes.indexOf(row["type"].toString());
      if (!isShown(row, idiom) || type < 0) continue;
      sections.last().rows.append({PreferenceItem::Type(type), row["title"].toString(), row["subtitle"].toString(),
                                   row["preference"].toString()});
    }
  }
  return sections;
}

const QList<PreferenceSection>& preferenceItems() { return app().shared<BundledItems>().sections; }
