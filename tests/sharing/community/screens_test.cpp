#include <gtest/gtest.h>

#include "kit/controls/fields.h"
#include "kit/controls/widgets.h"
#include "kit/overlay.h"
#include "services/secrets/secrets.h"
#include "sharing/community/screens/community_look.h"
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
  Records posts;
  for (int i = 0; i < 230; ++i) {
    posts << samplePost(QImage(80, 60, QImage::Format_RGB32), "eve", "Spam", 2 + i);
    posts.last().newAssets.clear();
    RecordDatabase::shared().save(nullptr, posts.last());
  }
  stage.settle();
  auto thumbnail = make<ImageView>(QRectF(0, 0, 80, 60));
  stage.root().addSubview(thumbnail);
  auto page = make<QuilloraCommunityDrawingViewController>(nullptr);
  page->callWithRecord(posts[0], *thumbnail);
  stage.wait(2);
  auto& strip = *viewWithKindOfClass<DrawingPimmScrollView>(stage.root());
  const double first = strip.contentSize().width();
  strip.setContentOffset({first * 0.95, 0});
  stage.wait(1);
  EXPECT_NEAR(strip.contentSize().width() / first, 230. / 200, 0.01);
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
