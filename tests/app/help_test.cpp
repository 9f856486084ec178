// Every help button of the application opens cards about what it stands beside.

#include <gtest/gtest.h>

#include "tests/support/recorded_desktop.h"
#include "tests/support/screens.h"
#include "ui/common/tools.h"
#include "ui/help/decks/help_tables.h"
#include "ui/help/decks/help_view.h"

namespace {

QString deckOnScreen() { return QuilloraHelpView::isDisplayed() ? QuilloraHelpView::currentHelpView()->key() : ""; }

void act(Stage& stage, const QStringList& words) {
  for (const QString& word : words) ASSERT_TRUE(play(stage, word)) << word.toStdString();
}

TEST(Help, ButtonsOpenTheirDecks) {
  const struct {
    QStringList words;
    const char* deck;
  } cases[] = {{{"tap=tool.eraser", "tap=tool.eraser", "tap=Help"}, "help.eraser"},
               {{"tap=tool.cutter", "tap=tool.cutter", "tap=Help"}, "help.cutter"},
               {{"tap=tool.marker", "tap=tool.marker", "tap=Help"}, "help.marker"},
               {{"tap=tool.ruler", "tap=ruler.circle", "tap=guide.help"}, "help.ruler.circle"},
               {{"tap=guide.close", "tap=tool.decal", "tap=tool.decal", "tap=pattern.help"}, "help.pattern"},
               {{"tap=gallery", "tap=Help"}, "help.filemanager"},
               {{"tap=Folders", "tap=Help"}, "help.foldermanager"}};
  Stage stage;
  showScreen("drawing", stage);
  for (const auto& [words, deck] : cases) {
    SCOPED_TRACE(deck);
    act(stage, words);
    EXPECT_EQ(deckOnScreen(), deck);
    act(stage, {"escape", "wait=1"});
  }
  for (const Tool& tool : kTray)
    if (const QString key = tool.key; key != "decal" && key != "letters")
      EXPECT_FALSE(help_tables::filteredKeyForType("help." + key).isEmpty()) << tool.key;
}

TEST(Help, AHintLeadsToItsDeck) {
  const std::pair<QStringList, const char*> cases[] = {
      {{"tap=tool.smudge", "tap=hint.help"}, "help.smudge"},
      {{"tap=tool.decal", "tap=tool.decal", "wait=1", "tap=hint.help"}, "help.tollen.pattern"}};
  for (const auto& [words, deck] : cases) {
    Stage stage({.hints = true});
    showScreen("drawing", stage);
    act(stage, words);
    EXPECT_EQ(deckOnScreen(), deck);
  }
}

TEST(Help, AColoringBookExplainsItselfWhenItOpens) {
  Stage stage({.hints = true});
  showScreen("drawing", stage);
  app().defaults.set("QuilloraInfoEnableColoringBooks", true);
  act(stage, {"tap=gallery", "wait=1", "tap=Folders", "wait=1", "tap=Coloring book", "wait=1", "pinch=512,364,100,500",
              "wait=2"});
  EXPECT_EQ(deckOnScreen(), "help.coloringbook");
}

TEST(Help, TheMenuOpensTheTour) {
  Stage stage;
  showScreen("drawing", stage);
  act(stage, {"tap=more", "tap=Help"});
  EXPECT_FALSE(stage.find("more"));
  act(stage, {"tap=Gestures and keys", "wait=1"});
  EXPECT_EQ(deckOnScreen(), "help");
  act(stage, {"escape", "wait=1", "tap=Close"});
  EXPECT_TRUE(stage.find("more"));
}

TEST(Help, AFolderOfOtherApplicationsLeadsToTheStore) {
  Stage stage;
  showScreen("more-apps", stage);
  act(stage, {"wait=2", "tap=Get"});
  EXPECT_EQ(stage.desktop().opened, QList{QUrl("https://store.example/app/id11")});
}

}  // namespace
