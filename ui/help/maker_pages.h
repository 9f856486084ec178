#pragma once
// Pages on the maker's site and in the store. Both are settings; while one isn't set, its pages have no address, and
// nothing should offer them.

#include <QUrl>

QUrl pageOfSetting(const QString& setting, const QString& path);  // below the address that the setting holds
QUrl makerPage(const QString& path);
QUrl onlineHelpPage();  // in the user's language
QUrl storePageOfApp(const QString& identifier);

void openPage(const QUrl& page);  // in the browser, or says why not; nothing without an address
