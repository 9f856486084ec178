#include "services/language_manager.h"

#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "services/app.h"

namespace {

struct LanguageTest : testing::Test {
  QTemporaryDir home;
  App theApp{{home.path(), {}}};
  Scope scope{theApp};
  void speak(const QStringList& languages) {
    theApp.device.languages = languages;
    theApp.bundle.setPreferredLanguages(languages);
  }
};

TEST_F(LanguageTest, StartsWithTheDevicesAndKeepsTheUsersChoice) {
  speak({"fr-FR", "en"});
  LanguageManager::setupCurrentLanguage();
  EXPECT_EQ(LanguageManager::currentLanguageCode(), "fr-FR");
  EXPECT_EQ(LanguageManager::currentLanguageIndex(), 0);
  EXPECT_EQ(LanguageManager::currentLanguageString(), "");
  EXPECT_EQ(LanguageManager::currentLanguageShortString(), "Par défaut");
  EXPECT_EQ(tr("Cancel"), "Annuler");

  LanguageManager::saveLanguageByIndex(4);
  EXPECT_EQ(tr("Cancel"), "取消");
  EXPECT_EQ(LanguageManager::languageStrings().value(4), "简体中文");
  for (int none : {-1, 5}) LanguageManager::saveLanguageByIndex(none);
  EXPECT_EQ(LanguageManager::currentLanguageCode(), "zh-Hans");

  theApp.bundle.setLanguage({});
  LanguageManager::setupCurrentLanguage();  // the next start
  EXPECT_EQ(LanguageManager::currentLanguageIndex(), 4);
  EXPECT_EQ(tr("Cancel"), "取消");

  LanguageManager::saveLanguageByIndex(0);
  EXPECT_EQ(LanguageManager::currentLanguageCode(), "fr");
  EXPECT_FALSE(LanguageManager::isCurrentLanguageRTL());
}

TEST_F(LanguageTest, WordsOnTheScreenFollowAndTheUsersOwnStay) {
  speak({"en"});
  const QString ours = tr("Layers"), theirs = QString("Lay") + "ers";
  for (const auto& [code, word] :
       {std::pair("fr", "Calques"), std::pair("zh-Hans", "图层"), std::pair("en", "Layers")}) {
    theApp.bundle.setLanguage(code);
    EXPECT_EQ(theApp.bundle.renewed(ours), word);
    EXPECT_EQ(theApp.bundle.renewed(theirs), "Layers");
  }
}

TEST_F(LanguageTest, SomebodyWhoseFirstLanguageIsEnglishReadsEnglish) {
  for (auto& [languages, color] : std::map<QStringList, QString>{{{"en-GB", "fr"}, "Color"},
                                                                 {{"de-DE", "fr-CH"}, "Couleur"},
                                                                 {{"zh-TW", "zh-Hant-TW"}, "顏色"},
                                                                 {{"C"}, "Color"},
                                                                 {{}, "Color"}}) {
    theApp.defaults.remove("currentLanguageKey");
    speak(languages);
    LanguageManager::setupCurrentLanguage();
    EXPECT_EQ(tr("Colour"), color) << languages.join(' ').toStdString();
  }
}

}  // namespace
