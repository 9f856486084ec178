#include <gtest/gtest.h>

#include <QDir>

#include "extras/contest/contest_screen.h"
#include "sharing/community/records/cloudkit_sharing.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/records/pictures.h"
#include "sharing/contest/contest_server.h"
#include "tests/support/loopback_server.h"
#include "tests/support/stage.h"

namespace {

struct Listener : Object, CloudkitSharingDelegate {
  QString heard;
  void cloudkitSharingDidFail(CloudkitSharing&, const QString& message) override { heard = message; }
  void cloudkitSharingDidSucceed(CloudkitSharing&, int id) override { heard = QString::number(id); }
};

struct Contest : testing::Test {
  Stage stage;
  LoopbackServer server;
  QImage picture{40, 30, QImage::Format_RGB32};
  void SetUp() override {
    picture.fill(Qt::red);
    stage.set("contest/server", server.address().toString());
  }
  void answer(const QString& endpoint, const QByteArray& body) {
    server.on("/quillora/iOS/v2.0/" + endpoint + ".php", {.body = body});
  }
  qsizetype calls(const QString& endpoint) {
    return std::ranges::count_if(server.requests, [&](auto& each) { return each.path().contains(endpoint); });
  }
};

TEST_F(Contest, DecidesWhetherAPostStands) {
  const QByteArray yes = "<result><canPost>true</canPost></result>",
                   failed = "Failed to post image.\nPlease try again later.";
  const struct {
    QByteArray canPost, registration, told;
    qint64 postsAfter;
  } cases[] = {{"<result><canPost>false</canPost></result>", "", "You cannot post this image.", 0},
               {yes, "Error", failed, 0},
               {yes, "<result><post id=\"7\"", failed, 0},
               {"<result/>", "<result><post id=\"7\"/></result>", "7", 1}};
  server.on("/quillora/iOS/lastPosted/albumName.php", {.body = "<result><albumName>a&amp;b=c</albumName></result>"});
  for (const auto& each : cases) {
    answer("canPost", each.canPost);
    answer("postCK", each.registration);
    Listener listener;
    auto poster = make<CloudkitSharing>();
    poster->delegate = &listener;
    poster->shareImageOnCloudkit(picture, {}, "a+b@example.org", "Ada", "50% #1 & more");
    stage.wait(0.2);
    EXPECT_EQ(listener.heard.toStdString(), each.told.toStdString());
    RecordDatabase::shared().count(nullptr, {.type = "Images"},
                                   [&](qint64 n, Failure) { EXPECT_EQ(n, each.postsAfter); });
    stage.settle();
  }
  const ServedRequest& registration = server.requests.last();
  EXPECT_EQ(registration.query("albumID"), "a&b=c");
  EXPECT_EQ(registration.query("title"), "50% #1 & more");
  EXPECT_TRUE(registration.address.toEncoded().contains("a%2Bb"));
}

TEST_F(Contest, PlainRepliesAreReadAndAFailureIsNone) {
  answer("password", "s3cret");
  answer("count", " 12\n");
  answer("broken", "Error");
  QStringList heard;
  Listener owner;
  auto hear = [&](auto value) { heard << QVariant(value).toString(); };
  contest::password(&owner, hear);
  for (const char* endpoint : {"count", "broken", "password"}) contest::integerFromCallAPI(endpoint, {}, &owner, hear);
  stage.wait(0.2);
  heard.sort();
  EXPECT_EQ(heard, (QStringList{"0", "0", "12", "s3cret"}));
}

TEST_F(Contest, ARegisteredPostHasItsIdAndOutdatesTheLists) {
  const struct {
    QByteArray reply;
    int id;
  } cases[] = {{"Error", -1},
               {"<result><post/></result>", -1},
               {"<result><post id=\"-3\"/></result>", -1},
               {"<result><post id=\"7\"/></result>", 7}};
  Listener owner;
  auto look = [&] {
    contest::fetchList("lastPosted", &owner, [](const auto& list) { EXPECT_TRUE(list); });
    stage.wait(0.2);
  };
  answer("lastPosted", "<result/>");
  const contest::Post post{"a&b", "p#1", "https://pictures.example/s72/1.jpg?a=1&b=2", "50% & more", true};
  for (const auto& each : cases) {
    SCOPED_TRACE(each.reply.toStdString());
    answer("post", each.reply);
    look();
    int id = 0;
    contest::postWithAlbumID(post, &owner, [&](int answer) { id = answer; });
    stage.wait(0.2);
    EXPECT_EQ(id, each.id);
  }
  const ServedRequest sent = server.requests.last();
  EXPECT_EQ(calls("lastPosted"), 1) << "a failure leaves the list";
  look();
  EXPECT_EQ(calls("lastPosted"), 2);
  for (const auto& [name, value] : contest::Parameters{{"deviceID", contest::deviceID()},
                                                       {"albumID", post.albumID},
                                                       {"photoID", post.photoID},
                                                       {"appID", "2"},
                                                       {"title", post.title},
                                                       {"landscape", "1"},
                                                       {"contentURL", post.contentURL}})
    EXPECT_EQ(sent.query(name), value);
}

TEST_F(Contest, ARandomPictureComesInTheSizeAskedForOrIsOneOfOurOwn) {
  const QString local = app().files.caches + "/local.png";
  ASSERT_TRUE(QDir().mkpath(app().files.caches) && picture.save(local));
  server.on("/s320/a.jpg", {.body = community::jpegOf(picture, 90)});
  server.on("/s320/text.jpg", {.body = "<html>"});
  const QSize own = QImage(app().bundle.path("ContestDefault.jpg")).size();
  ASSERT_GT(own.width(), picture.width());
  const struct {
    QString contentURL;
    QSize size;
  } cases[] = {{server.address("/s72/a.jpg").toString(), picture.size()},
               {server.address("/s72/gone.jpg").toString(), own},
               {server.address("/s72/text.jpg").toString(), own},
               {QUrl::fromLocalFile(local).toString(), own},
               {"", own}};
  Listener owner;
  QSize shown;
  auto ask = [&](const QByteArray& reply) {
    answer("random", reply);
    shown = {};
    contest::randomImageWithSize(320, &owner, [&](const QImage& image) { shown = image.size(); });
    stage.wait(0.2);
    return shown;
  };
  for (const auto& each : cases)
    EXPECT_EQ(ask("<result><image contentURL=\"" + each.contentURL.toUtf8() + "\"/></result>"), each.size)
        << each.contentURL.toStdString();
  for (const char* reply : {"Error", "<result/>", "<result><image"}) EXPECT_EQ(ask(reply), own) << reply;

  const qsizetype before = server.requests.size();
  stage.set("contest/server", "https://contest.example");
  contest::downloadImage(server.address("/s72/a.jpg").toString(), 320, &owner,
                         [&](const QImage& image) { EXPECT_TRUE(image.isNull()); });
  stage.wait(0.2);
  EXPECT_EQ(server.requests.size(), before) << "what runs on this computer is left alone";
}

TEST_F(Contest, AnImportAsksForTheNetworkFirstIfThereIsWhomToAsk) {
  server.on("/up", {});
  server.on("/down", {.status = 503});
  Listener owner;
  QList<bool> connected;
  for (const char* path : {"", "/up", "/down"}) {
    stage.set("community/network_check", *path ? server.address(path).toString() : QString());
    QuilloraCommunityFolder::connectedToInternet(true, &owner, [&](bool answer) { connected << answer; });
    stage.wait(0.2);
  }
  EXPECT_EQ(connected, (QList<bool>{true, true, false}));
  EXPECT_TRUE(stage.find("OK")) << "the user is told";
}

TEST_F(Contest, ListsAreKeptAndAVoteCountsOnceItIsAnswered) {
  answer("hallOfFame", "<html>Be right back</html>");
  QImage loaded;
  using Screen = DrawingPimmContestSiteViewController;
  auto screen =
      make<Screen>(Screen::SiteDelegate{.contestSiteWillLoadImage = [&](const QImage& image) { loaded = image; }});
  presentOnTop(screen, Presentation::FormSheet, false);
  auto tap = [&](const char* name) {
    stage.wait(0.5);
    stage.tap(name);
    stage.wait(0.5);
  };
  tap("OK");  // of the alert

  server.on("*", {.body = "<result/>"});
  server.on("/s1024/a.jpg", {.body = community::jpegOf(picture, 90)});
  answer("hallOfFame",
         "<result><image id=\"9\" contentURL=\"" + server.address("/s72/a.jpg").toEncoded() + "\"/></result>");
  for (int i = 0; i < 2 * Screen::kPages; ++i) tap("Previous list");
  EXPECT_EQ(screen->currentPage(), Screen::HallOfFame);
  EXPECT_EQ(calls("hallOfFame"), 2) << "only the good reply was kept";
  EXPECT_EQ(calls("myDrawings"), 1);

  answer("vote", "Error");
  tap("Like");
  tap("OK");
  answer("vote", "<result/>");
  tap("Like");
  tap("Like");
  EXPECT_EQ(calls("vote"), 2);
  EXPECT_EQ(calls("hallOfFame"), 3);
  tap("Import as template");
  EXPECT_EQ(loaded.size(), picture.size());
}

}  // namespace
