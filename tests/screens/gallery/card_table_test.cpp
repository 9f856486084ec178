#include "screens/gallery/info/card_table.h"

#include <gtest/gtest.h>

TEST(CardTable, LinesBecomeACoverAndCards) {
  const CardTable table = parseCardTable(
      "a.title\tFirst\r\nb.title\tSecond\tignored\nx.cover.title\tCover\na.text\tone\\ntwo\r\n"
      "cover.title\tA card\nno value\nb.text\t\n\tno name\na.bgcolor\t255,128,0\nb.bgcolor\t1,2\na.title\tLater\n");
  EXPECT_EQ(table.cover, Card({{"title", "Cover"}}));
  ASSERT_EQ(table.cards.size(), 3);
  EXPECT_EQ(table.cards[0], Card({{"key", "a"}, {"title", "Later"}, {"text", "one\ntwo"}, {"bgcolor", "255,128,0"}}));
  EXPECT_EQ(table.cards[1], Card({{"key", "b"}, {"title", "Second"}, {"bgcolor", "1,2"}}));
  EXPECT_EQ(table.cards[2]["key"], "cover");
  EXPECT_EQ(colorOfCard(table.cards[0]), QColor(255, 128, 0));
  EXPECT_FALSE(colorOfCard(table.cards[1]).isValid());
}
