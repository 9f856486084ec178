#include <cmath>

#include "document/drawing/current_paper.h"
#include "tests/document/store_fixture.h"

namespace {
using Color = std::array<float, 4>;

QByteArray bytesOf(const std::vector<float>& parts) {
  return {reinterpret_cast<const char*>(parts.data()), qsizetype(parts.size() * sizeof(float))};
}
}  // namespace

TEST(Paper, DefaultsSurviveARestart) {
  QTemporaryDir home;
  const PaperChoice plain{"", {0.25f, 0.5f, 0.75f, 1}};
  {
    StoreFixture s(home.path());
    EXPECT_EQ(CurrentPaper::defaultPaperName(), "finegrain.paper.png");
    CurrentPaper::storeDefaults(plain, {2640, 1920});
  }
  StoreFixture s(home.path());
  EXPECT_EQ(CurrentPaper::defaultChoice(), plain);
  EXPECT_EQ(CurrentPaper::defaultPaperSize(), QSizeF(2640, 1920));
}

TEST(Paper, OnlyAPlainFileNameIsAName) {
  StoreFixture s;
  const std::pair<const char*, const char*> cases[] = {
      {"watercolor2.paper", "watercolor2.paper.png"}, {"Plain", ""}, {"../../etc/passwd", ""}, {"/etc/passwd", ""}};
  for (const auto& [given, name] : cases) {
    CurrentPaper::shared().choose({given});
    EXPECT_EQ(CurrentPaper::shared().paperName(), name);
    s.app.defaults.set("QuilloraCurrentPaperGrain", QString(given));
    EXPECT_EQ(CurrentPaper::defaultPaperName(), name);
  }
}

TEST(Paper, ADamagedColourInTheDefaultsIsWhite) {
  StoreFixture s;
  const Color white{1, 1, 1, 1};
  const std::pair<std::vector<float>, Color> cases[] = {
      {{0, 0}, white}, {{0, 0, 0, 0}, white}, {{0, NAN, 0}, white}, {{-3, 0.5f, 7}, {0, 0.5f, 1, 1}}};
  for (const auto& [stored, color] : cases) {
    s.app.defaults.set("QuilloraCurrentPaperColor", bytesOf(stored));
    EXPECT_EQ(CurrentPaper::getDefaultPaperColor(), color);
  }
}

TEST(Paper, ADrawingThatIsSavedOnTheWayToANewOneKeepsItsOwn) {
  StoreFixture s;
  s.drawing(1);
  const PaperChoice own = CurrentPaper::shared().choice(), next{"canvas.paper.png", {0, 0, 0, 1}};
  s.paint(1, 50);
  CurrentPaper::storeDefaults(next);
  ASSERT_TRUE(s.startNew());
  EXPECT_EQ(CurrentPaper::shared().choice(), next);
  ASSERT_TRUE(s.open(0));
  EXPECT_EQ(CurrentPaper::shared().choice(), own);
}
