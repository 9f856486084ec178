#include <gtest/gtest.h>

#include "kit/controls/fields.h"
#include "kit/controls/widgets.h"
#include "kit/overlay.h"
#include "services/secrets/secrets.h"
#include "sharing/community/screens/community_look.h"
#include "sharing/community/screens/community_screen.h"
#include "sharing/community/screens/member_page.h"
#include "sharing/community/screens/report_card.h"
#include "tests/support/german_locale.h"
#include "tests/support/postgres_server.h"
#include "tests/support/sample_posts.h"
#include "tests/support/stage.h"
#include "ui/common/geometry.h"

namespace {

bool says(Stage& stage, const QString& text) {
  return std::ranges::any_of(viewsWithKindOfClass<Label>(stage.root()),
                             [&](Label* label) { return label->text().plain().contains(text); });
}

Records addPosts(Stage& stage, int count) {
  Records posts;
  for (int i = 0; i < count; ++i) {
    posts << samplePost(QImage(80, 60, QImage::Format_RGB32), "eve", "Spam", 2 + i);
    posts.last().newAssets.clear();
    RecordDatabase::shared().save(nullptr, posts.last());
  }
  stage.settle();
  return posts;
}

void openPage(Stage& stage, const Record& post) {
  auto thumbnail = make<ImageView>(QRectF(0, 0, 80, 60));
  stage.root().addSubview(thumbnail);
  auto page = make<QuilloraCommunityDrawingViewController>(nullptr);
  page->callWithRecord(post, *thumbnail);
  stage.wait(2);
}

}  // namespace

TEST(CommunityScreens, APasswordIsAskedForUntilItWorksAndOnlyThenKept) {
  const GermanLocale german(LC_MESSAGES);
  const PostgresServer server;
  Stage stage;
  stage.set("records/database", server.address("guarded"));
  int joined = 0;
  const auto answer = [&](const QString& password) {
    viewWithKindOfClass<TextField>(stage.root())->setText(password);
    stage.tap("OK");
    stage.wait(1);
  };
  const auto kept = [&] { return secrets().known("Quillora_records", server.address("guarded")); };
  community::askForPassword([&] { ++joined; });
  stage.wait(0.5);
  answer("wrong");
  EXPECT_TRUE(says(stage, "This password is wrong"));
  EXPECT_TRUE(server.sql("admin", "ALTER SYSTEM SET lc_messages = 'de_DE.UTF-8'").ok);
  EXPECT_TRUE(server.sql("admin", "SELECT pg_reload_conf(), pg_sleep(0.5)").ok);
  answer("wrong again");
  EXPECT_TRUE(says(stage, "Passwort-Authentifizierung für Benutzer »guarded« fehlgeschlagen")) << "the server's words";
  EXPECT_EQ(joined, 0);
  EXPECT_EQ(kept(), "");
  answer(PostgresServer::kGuardedPassword);
  EXPECT_EQ(joined, 1);
  EXPECT_EQ(kept(), PostgresServer::kGuardedPassword);
  EXPECT_FALSE(viewWithKindOfClass<TextField>(stage.root()));
  server.prepare();  // it speaks English again

  EXPECT_TRUE(server.sql("mod", "CALL shut_out('guarded')").ok);
  community::askForPassword([&] { ++joined; });
  stage.wait(0.5);
  answer(PostgresServer::kGuardedPassword);
  EXPECT_TRUE(says(stage, "You are shut out of this community"));
  EXPECT_FALSE(viewWithKindOfClass<TextField>(stage.root())) << "no password would help";
  EXPECT_EQ(joined, 1);
}

TEST(CommunityScreens, AMembersPageTakesPostsAsItIsScrolled) {
  Stage stage;
  const Records posts = addPosts(stage, 230);
  openPage(stage, posts[0]);
  auto& strip = *viewWithKindOfClass<DrawingPimmScrollView>(stage.root());
  const double first = strip.contentSize().width();
  strip.setContentOffset({first * 0.95, 0});
  stage.wait(1);
  EXPECT_NEAR(strip.contentSize().width() / first, 230. / 200, 0.01);
}

TEST(CommunityScreens, TheWheelTurnsAMembersPageDrawingByDrawing) {
  const struct {
    const char* what;
    Wheel wheel;
    int times;
    double pause;
    int drawing;  // that is in the middle afterwards
  } cases[] = {{"a notch", {{}, {0, -48}, 1, 1}, 1, 0, 1},
               {"quick ones", {{}, {0, -48}, 1, 1}, 3, 0.05, 4},
               {"two in one go", {{}, {0, -96}, 1, 2}, 1, 0, 6},
               {"back, with Shift", {{}, {48, 0}, 1, 1}, 1, 0, 5},
               {"a stroke on a touchpad", {{}, {1, -6}}, 15, 1 / 60., 6},
               {"sideways", {{}, {6, -1}}, 15, 1 / 60., 5},
               {"a long one", {{}, {0, -2}}, 50, 1 / 60., 8},
               {"beyond the last", {{}, {0, -48}, 1, 1}, 9, 0.02, 11},
               {"and back", {{}, {0, 48}, 1, 1}, 1, 0, 10}};
  for (const Idiom idiom : {Idiom::Tablet, Idiom::Phone}) {
    Stage stage({.idiom = idiom});
    const Records posts = addPosts(stage, 12);
    openPage(stage, posts[0]);
    const QPointF middle = stage.root().bounds().center();
    const auto shown = [&] {
      for (auto* drawing : viewsWithKindOfClass<QuilloraCommunitySingleDrawingView>(stage.root()))
        if (std::abs(drawing->convertPointToView(drawing->bounds().center(), nullptr).x() - middle.x()) < 1)
          return int(std::ranges::find(posts, drawing->getRecordName(), &Record::id) - posts.begin());
      return -1;
    };
    for (auto [what, wheel, times, pause, drawing] : cases) {
      wheel.point = middle;
      for (int i = 0; i < times; ++i) stage.window().wheel(wheel), stage.step(pause);
      stage.step(0.5);
      EXPECT_EQ(shown(), drawing) << what;
    }
    stage.window().wheel({middle, {0, 480}, 1, 10});
    stage.step(0.5);
    for (int i = 0; i < 11; ++i) stage.window().wheel({middle, {0, -48}, 1, 1}), stage.step(0.05);
    const QImage row = stage.window().picture(1).copy(0, int(middle.y()), int(2 * middle.x()), 1);
    QImage ground = row;
    ground.fill(community::kGround);
    EXPECT_NE(row, ground) << "what passes by is seen";
    stage.step(0.5);
    for (const bool byFinger : {true, false}) {
      stage.drag({middle, middle + QPointF(100, 0)}, 0.1);
      stage.step(0.05);
      ASSERT_EQ(shown(), -1);
      byFinger ? stage.tap(middle) : stage.window().wheel({middle, {}, 1.15});
      stage.step(0.5);
      EXPECT_GE(shown(), 0) << "a stopped glide ends at a drawing";
    }
  }
}

TEST(CommunityScreens, TheWheelMovesWhatLiesSideBySide) {
  for (const Idiom idiom : {Idiom::Tablet, Idiom::Phone}) {
    Stage stage({.idiom = idiom});
    addPosts(stage, 30);
    auto screen = make<CommunityScreen>(CommunityScreen::Gallery{});
    stage.root().addSubview(screen);
    screen->fillGridWith(QuilloraCommunityQueryType::LastPosted);
    stage.wait(1);
    auto& row = idiom == Idiom::Phone ? static_cast<ScrollView&>(*viewWithKindOfClass<CommunityTabs>(stage.root()))
                                      : screen->getCommunityGridView();
    row.setContentOffset({});
    const QPointF point = row.convertPointToView(row.bounds().center(), nullptr);
    for (const auto& [delta, offset] : {std::pair(QPointF(0, -48), 48), {{-20, 12}, 68}, {{0, 30}, 38}, {{0, 48}, 0}}) {
      stage.window().wheel({point, delta});
      EXPECT_EQ(row.contentOffset(), QPointF(offset, 0));
    }
  }
}

TEST(CommunityScreens, ReturnSendsAReport) {
  Stage stage;
  const Record post = samplePost(QImage(80, 60, QImage::Format_RGB32), "eve", "Spam", 2);
  RecordDatabase::shared().save(nullptr, post);
  QuilloraCommunityReportViewController::CallWithImageName(post.id, nullptr);
  stage.wait(0.5);
  EXPECT_TRUE(confirmTopOverlay());
  stage.wait(1);
  EXPECT_FALSE(isScreenCovered());
  qint64 reports = 0;
  RecordDatabase::shared().count(nullptr, {.type = "Report"}, [&](qint64 count, Failure) { reports = count; });
  stage.settle();
  EXPECT_EQ(reports, 1);
}
