#include "services/language_manager.h"

#include <QLocale>

#include "services/app.h"

namespace {

const QString kCurrentLanguage = "currentLanguageKey";

struct Offered {
  const char *code, *name, *shortName;
};
constexpr Offered kLanguages[] = {{"", "Default", "DEF"},
                                  {"en", "English", "EN"},
                                  {"fr", "Français", "FR"},
                                  {"zh-Hant", "繁體中文", "繁體中文"},
                                  {"zh-Hans", "简体中文", "简体中文"}};

const Offered* current() {
  const QString code = LanguageManager::currentLanguageCode();
  for (const Offered& language : kLanguages)
    if (!code.isEmpty() && code == language.code) return &language;
  return nullptr;
}

void apply() {
  const bool rightToLeft = LanguageManager::isCurrentLanguageRTL();
  for (const char* key : {"AppleTextDirection", "NSForceRightToLeftWritingDirection"})
    app().defaults.set(key, rightToLeft);
  app().defaults.synchronize();
  app().bundle.setLanguage(LanguageManager::currentLanguageCode());
}

}  // namespace

void LanguageManager::setupCurrentLanguage() {
  const QStringList& device = app().device.languages;
  if (currentLanguageCode().isEmpty() && !device.isEmpty()) app().defaults.set(kCurrentLanguage, device.first());
  apply();
}

void LanguageManager::saveLanguageByIndex(int index) {
  if (index < 0 || index >= int(std::size(kLanguages))) return;
  const QString code = index > 0 ? kLanguages[index].code : app().device.languages.value(0).section('-', 0, 0);
  app().defaults.set(kCurrentLanguage, code);
  apply();
}

int LanguageManager::currentLanguageIndex() { return current() ? int(current() - kLanguages) : 0; }

QStringList LanguageManager::languageStrings() {
  QStringList names;
  for (const Offered& language : kLanguages) names << tr(language.name);
  return names;
}

QString LanguageManager::currentLanguageString() { return current() ? tr(current()->name) : QString(); }
QString LanguageManager::currentLanguageShortString() { return tr(current() ? current()->shortName : "DEF"); }
QString LanguageManager::currentLanguageCode() { return app().defaults.stringForKey(kCurrentLanguage); }

bool LanguageManager::isCurrentLanguageRTL() {
  const QString code = kLanguages[currentLanguageIndex()].code;
  return !code.isEmpty() && QLocale(code).textDirection() == Qt::RightToLeft;
}
