#include "ui/help/maker_pages.h"

#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/language_manager.h"
#include "services/network/addresses.h"
#include "services/settings.h"

QUrl pageOfSetting(const QString& setting, const QString& path) {
  return addressBelow(settings().address(setting), path);
}

QUrl makerPage(const QString& path) { return pageOfSetting("maker/site", path); }

QUrl onlineHelpPage() {
  QUrl page = makerPage("/quillora/help/");
  if (page.isEmpty()) return {};
  page.setQuery("l=en");
  for (const char* language : {"zh-Hant", "zh-Hans", "fr"})
    if (LanguageManager::currentLanguageCode().contains(language)) page.setQuery(QString("l=") + language);
  return page;
}

QUrl storePageOfApp(const QString& identifier) {
  return identifier.isEmpty() ? QUrl() : pageOfSetting("store/site", "/app/id" + identifier);
}

void openPage(const QUrl& page) {
  if (page.isEmpty() || desktop().openAddress(page)) return;
  make<QuilloraAlertView>(tr("No browser could be opened for this page"), page.toDisplayString())
      ->button(tr("OK"))
      .show();
}
