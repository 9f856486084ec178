#pragma once
// The language of the interface: the device's, or one that the user chose.

#include <QStringList>

class LanguageManager {
 public:
  static void setupCurrentLanguage();  // at the start, before anything is shown

  // Index 0 is the device's language. Texts that are already shown keep theirs.
  static void saveLanguageByIndex(int index);
  static int currentLanguageIndex();
  static QStringList languageStrings();
  static QString currentLanguageString();       // empty when the stored language isn't offered
  static QString currentLanguageShortString();  // then "DEF"
  static QString currentLanguageCode();
  static bool isCurrentLanguageRTL();
};
