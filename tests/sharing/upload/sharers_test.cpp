// Each sharer speaks its protocol, from the sign-in to the upload, and the queue outlasts every failure.

#include "sharing/upload/sharers.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QDir>

#include "services/plist.h"
#include "services/secrets/secrets.h"
#include "tests/support/played_networks.h"
#include "tests/support/recorded_desktop.h"

namespace {

QByteArray pngOf(QSize size) {
  QImage image(size, QImage::Format_RGB32);
  image.fill(Qt::darkCyan);
  QBuffer file;
  image.save(&file, "png");
  return file.data();
}

struct Sharing : testing::Test {
  Stage stage;
  PlayedNetworks networks{stage};
  const QByteArray png = pngOf({8, 6});
  const std::string picture = PlayedNetworks::nameOf(png).toStdString();
  QStringList outcomes;

  UploadDone noting(const QString& name = {}) {
    return [this, name](std::optional<Error> error) { outcomes << name + (error ? error->domain.c_str() : "ok"); };
  }
  std::string outcome() {
    stage.wait(0.1);
    return std::exchange(outcomes, {}).join(',').toStdString();
  }
  void beginSignIn(QuilloraSharing& sharer) {
    sharer.authentWithSuccess([this] { outcomes << "in"; },
                              [this](std::optional<Error> error) { outcomes << (error ? "refused" : "cancelled"); });
    stage.wait(1);
  }
  void grant(QuilloraSharing& sharer) {
    sharer.setAuthValue("granted", "accessKey");
    sharer.setAuthValue("second+secret", "accessSecret");
  }
  std::string judged() { return networks.judged.last().toStdString(); }
  const ServedRequest& lastRequest() { return networks.server.requests.last(); }
};

TEST_F(Sharing, TumblrSignsInListsBlogsAndPosts) {
  QuilloraSharingTumblr& tumblr = sharers().tumblr;
  beginSignIn(tumblr);
  EXPECT_EQ(judged(), "signed by quillora");
  EXPECT_TRUE(
      lastRequest().headers["authorization"].contains(networks.callback("/tumblr").toEncoded().toPercentEncoding()));
  EXPECT_EQ(stage.desktop().opened.last(), networks.server.address("/oauth/authorize?oauth_token=asked"));
  EXPECT_EQ(networks.visit("/favicon.ico", {}), 404);
  networks.consent("TUMBLR");
  EXPECT_EQ(outcome(), "in");
  EXPECT_EQ(judged(), "signed by quillora asked");
  EXPECT_TRUE(lastRequest().headers["authorization"].contains("oauth_verifier=\"v%2F1\""));
  EXPECT_TRUE(lastRequest().body.isEmpty());
  EXPECT_EQ(secrets().known("Quillora_auth_Tumblr", "accessSecret"), "second+secret");
  EXPECT_TRUE(sharers().flickr.authentIsNeeded());

  tumblr.retrieveBlogs([this](std::optional<QStringList> blogs) { outcomes << blogs.value_or(QStringList()); });
  EXPECT_EQ(outcome(), "garden.example");
  tumblr.postImage({png, "Été & co", "garden.example", "a"}, noting());
  EXPECT_EQ(outcome(), "ok");
  EXPECT_EQ(lastRequest().path(), PlayedNetworks::kTumblrPost);
  EXPECT_EQ(judged(), "signed by quillora granted|type=photo|caption=Été & co|tags=a|state=published|data=" + picture +
                          " image/png Image.png");
  EXPECT_FALSE(QDebug::toString(stage.app().defaults.all()).contains("granted"));

  tumblr.setAuthValue("asked", "accessKey");
  tumblr.setAuthValue("first secret", "accessSecret");
  tumblr.tokenAccess(true);
  outcome();
  EXPECT_EQ(judged(), "signed by quillora asked");
  EXPECT_EQ(tumblr.getAuthValueForKey("accessKey"), "granted") << "refreshed";

  sharers().resetKeychain();
  EXPECT_TRUE(tumblr.authentIsNeeded());
  EXPECT_TRUE(tumblr.blogs().isEmpty());
}

TEST_F(Sharing, FlickrSignsItsTextsAndReadsRefusalsInTheBody) {
  QuilloraSharingFlickr& flickr = sharers().flickr;
  beginSignIn(flickr);
  EXPECT_TRUE(
      lastRequest().headers["authorization"].contains(networks.callback("/flickr").toEncoded().toPercentEncoding()));
  EXPECT_TRUE(stage.desktop().opened.last().toString().endsWith("oauth_token=asked&perms=write"));
  networks.consent("flickr");
  EXPECT_EQ(outcome(), "in");
  EXPECT_TRUE(lastRequest().body.isEmpty());
  EXPECT_TRUE(lastRequest().headers["authorization"].contains("oauth_verifier=\"v%2F1\""));

  flickr.postImage({.png = png, .title = "a b+ü", .isFriend = true}, noting());
  EXPECT_EQ(outcome(), "ok");
  EXPECT_EQ(judged(), "signed by quillora granted|title=a b+ü|is_public=0|is_friend=1|is_family=0|photo=" + picture +
                          " image/png Image.png");
  for (const int code : {5, 98}) {
    networks.uploaded.body =
        QString(R"(<?xml version="1.0"?><rsp stat="fail"><err code="%1"/></rsp>)").arg(code).toUtf8();
    flickr.postImage({png}, noting());
    EXPECT_EQ(outcome(), "SharingFlickr");
    EXPECT_EQ(flickr.authentIsNeeded(), code == 98);
  }
}

TEST_F(Sharing, ASignInThatGoesWrongEndsOnceAndStoresNothing) {
  const auto comingBack = [this](const char* query) { return [=, this] { networks.visit("/tumblr", query); }; };
  const std::vector<std::pair<std::function<void()>, const char*>> cases{
      {comingBack("oauth_token=another&oauth_verifier=1"), "refused"},
      {comingBack("oauth_token=asked"), "refused"},
      {comingBack("oauth_token=asked&oauth_verifier=1&oauth_problem=denied"), "refused"},
      {comingBack(""), "cancelled"},
      {[this] { stage.tap("Cancel"); }, "cancelled"},
  };
  networks.server.on("/oauth/request_token", {.body = "oauth_token=asked&oauth_token_secret=s"});
  for (const auto& [act, expected] : cases) {
    beginSignIn(sharers().tumblr);
    act();
    stage.wait(1);
    EXPECT_EQ(outcome(), expected);
    EXPECT_EQ(networks.visit("/tumblr", "oauth_token=asked&oauth_verifier=1"), 0) << "it still listens";
    EXPECT_TRUE(sharers().tumblr.authentIsNeeded());
  }
  stage.desktop().hasBrowser = false;
  beginSignIn(sharers().tumblr);
  networks.server.on("/oauth/request_token", {.body = "<html>"});
  beginSignIn(sharers().tumblr);
  EXPECT_EQ(outcome(), "refused,refused");

  networks.server.on("/oauth/request_token", {.manner = ServedReply::Held});
  beginSignIn(sharers().tumblr);
  stage.tap("Cancel");
  stage.wait(1);
  EXPECT_EQ(outcome(), "cancelled");
  EXPECT_TRUE(network().underWay().empty());
}

TEST_F(Sharing, BehanceChecksItsStateAndUploads) {
  QuilloraSharingBehance& behance = sharers().behance;
  const auto state = [this] { return QUrlQuery(stage.desktop().opened.last()).queryItemValue("state"); };
  beginSignIn(behance);
  const QString earlier = state();
  stage.tap("Cancel");
  stage.wait(1);
  beginSignIn(behance);
  networks.visit("/behance", "code=c&state=" + earlier);
  EXPECT_EQ(outcome(), "cancelled,refused");
  EXPECT_TRUE(networks.server.requests.isEmpty());

  beginSignIn(behance);
  networks.visit("/behance", "code=c&stray&state=" + state());
  EXPECT_EQ(outcome(), "in");
  const HttpHeaders headers = lastRequest().headers;
  EXPECT_EQ(headers["code"] + headers["client_secret"] + headers["grant_type"], "chushauthorization_code");

  networks.uploaded.status = 413;
  behance.uploadImage({png, "t", "d", "g", true}, noting());
  EXPECT_EQ(outcome(), "BehancePostError");
  EXPECT_EQ(lastRequest().query("access_token"), "bearer");
  EXPECT_EQ(judged(),
            "image=" + picture + " application/octet-stream None|title=t|description=d|tags=g|privacy=private");
  EXPECT_FALSE(behance.authentIsNeeded());
}

TEST_F(Sharing, AccountsPostWithTheirTokens) {
  grant(sharers().twitter);
  sharers().twitter.post(png, "Look", noting());
  EXPECT_EQ(outcome(), "ok");
  EXPECT_EQ(judged(), "signed by quillora granted|media[]=" + picture + " image/png Image.png|status=Look");
  sharers().facebook.setAuthValue("friendly", "accessToken");
  sharers().facebook.post(png, {}, noting());
  EXPECT_EQ(outcome(), "ok");
  EXPECT_EQ(judged(), "access_token=friendly|source=" + picture + " image/png Quillora.png");
  for (const int code : {1, 190}) {
    networks.uploaded = {.status = 400, .body = R"({"error": {"code": )" + QByteArray::number(code) + "}}"};
    sharers().facebook.post(png, {}, noting());
    EXPECT_EQ(outcome(), "SharingFacebook");
    EXPECT_EQ(sharers().facebook.authentIsNeeded(), code == 190) << "a token that expired is asked for again";
  }
}

TEST_F(Sharing, WhatTumblrTellsNeverCostsTheUsersSettings) {
  grant(sharers().tumblr);
  for (const int depth : {300, 0}) {
    networks.blogs = QByteArray(depth, '[') + R"({"url": "https://garden.example/"})" + QByteArray(depth, ']');
    if (!depth) networks.blogs = '[' + networks.blogs + ", \"" + QByteArray(2 << 20, 'x') + "\"]";
    sharers().tumblr.retrieveBlogs([](std::optional<QStringList>) {});
    outcome();
    EXPECT_FALSE(readPlist(writePlist(stage.app().defaults.all())).toMap().isEmpty()) << depth;
  }
  EXPECT_LT(writePlist(stage.app().defaults.all()).size(), 1 << 20);
}

TEST_F(Sharing, PicasaScalesDownAndForgetsAWrongPassword) {
  QuilloraSharingCloudkit& picasa = sharers().cloudkit;
  picasa.storeLogin("ann", "pw");
  networks.server.on("*", {});
  for (const auto& [size, sent] : {std::pair<QSize, QSize>{{2048, 100}, {1024, 50}}, {{1030, 1030}, {1030, 1030}}}) {
    picasa.uploadImage(pngOf(size), "image", noting());
    EXPECT_EQ(outcome(), "ok");
    EXPECT_EQ(QImage::fromData(lastRequest().body).size(), sent);
  }
  EXPECT_EQ(lastRequest().headers["authorization"], "Basic YW5uOnB3");
  networks.server.on("*", {.status = 403});
  picasa.uploadImage(png, "image", noting());
  EXPECT_EQ(outcome(), "SharingPicasa");
  EXPECT_TRUE(picasa.authentIsNeeded());
}

TEST_F(Sharing, WhoseSignInIsRefusedReadsThatAndNotToWait) {
  Sharers& all = sharers();
  const std::vector<std::tuple<QuilloraSharing*, ServedReply, std::function<void(UploadDone)>>> refusals{
      {&all.tumblr,
       {.status = 401},
       [&](UploadDone done) {
         all.tumblr.postImage({png, {}, "garden.example"}, done);
       }},
      {&all.flickr,
       {.body = R"(<rsp stat="fail"><err code="98"/></rsp>)"},
       [&](UploadDone done) { all.flickr.postImage({png}, done); }},
      {&all.facebook,
       {.status = 400, .body = R"({"error": {"code": 190}})"},
       [&](UploadDone done) { all.facebook.post(png, {}, done); }},
      {&all.cloudkit, {.status = 401}, [&](UploadDone done) { all.cloudkit.uploadImage(png, "image", done); }},
      {&all.cloudkit, {.status = 403}, [&](UploadDone done) { all.cloudkit.uploadImage(png, "image", done); }},
  };
  for (const auto& [sharer, refusal, upload] : refusals) {
    const std::pair<ServedReply, std::string> answers[] = {{refusal, "Please try again."},
                                                           {{.status = 500}, "Please try again later."},
                                                           {{.status = 504}, "It may have arrived."},
                                                           {{.manner = ServedReply::HungUp}, "It may have arrived."}};
    for (const auto& [answer, advice] : answers) {
      for (const char* key : {"accessKey", "accessSecret", "accessToken", "login", "pass"})
        sharer->setAuthValue("granted", key);
      networks.server.on("*", answer);
      std::string text;
      upload([&text](std::optional<Error> error) { text = error ? error->text : "ok"; });
      stage.wait(0.1);
      EXPECT_NE(text.find(advice), std::string::npos) << sharer->title().toStdString() << ": " << text;
    }
  }
}

TEST_F(Sharing, DropboxReplacesNothingAndStaysInItsFolder) {
  const QTemporaryDir folder, package;
  stage.set("dropbox/folder", folder.filePath("gone"));
  sharers().dropbox.uploadImage(png, "a", noting());
  EXPECT_EQ(outcome(), "SharingDropbox");
  stage.set("dropbox/folder", folder.path());
  for (const char* name : {"Poppies.qlk", "Poppies"}) {
    sharers().dropbox.uploadImage(png, name, noting());
    EXPECT_EQ(outcome(), "ok");
  }
  EXPECT_EQ(QDir(folder.filePath("Applications/Quillora")).entryList(QDir::Files).join(','),
            "Poppies 2.png,Poppies.png");
  sharers().dropbox.uploadData(png, "../../out", noting());
  EXPECT_EQ(outcome(), "SharingDropbox");
  sharers().dropbox.uploadFileAtPath(package.path(), "/Ponds/../../..", "Copy", noting());
  EXPECT_EQ(outcome(), "ok");
  EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), QStringList("Applications"));
  EXPECT_TRUE(QDir(folder.filePath("Applications/Quillora/Ponds/Copy")).exists());
}

TEST_F(Sharing, TheQueueKeepsItsOrderThroughEveryFailure) {
  grant(sharers().tumblr);
  const std::vector<std::pair<QString, ServedReply>> answers{
      {"held", {.manner = ServedReply::Held}},
      {"refused", {.status = 500}},
      {"cut", {.body = "{\"meta\": {}}", .manner = ServedReply::Cut}},
      {"mute", {.manner = ServedReply::HungUp}},
      {"moved", {.status = 302, .headers = {{"Location", "/v2/blog/fine/post"}}}},
      {"fine", {.status = 201}},
      {"expired", {.status = 401}},
  };
  for (const auto& [blog, answer] : answers) {
    networks.server.on("/v2/blog/" + blog + "/post", answer);
    const QuilloraSharingTumblr::Post post{png, {}, blog};
    sharers().sharingQueue.enqueueItem(
        make<QuilloraSharingQueueItemTumblr>(sharers().tumblr, post, noting(blog + ' ')));
  }
  EXPECT_EQ(outcome(), "");
  EXPECT_EQ(networks.server.requests.size(), 1);
  EXPECT_TRUE(stage.app().hasBackgroundTasks()) << "the application waits for them";
  stage.wait(31);
  EXPECT_EQ(outcome(), "") << "it may still look at the picture";
  stage.wait(60);
  networks.server.release();
  EXPECT_EQ(outcome(),
            "held SharingTumblr,refused SharingTumblr,cut SharingTumblr,mute SharingTumblr,moved SharingTumblr,"
            "fine ok,expired SharingTumblr");
  EXPECT_EQ(networks.server.requests.size(), std::ssize(answers)) << "none is sent twice";
  EXPECT_TRUE(sharers().sharingQueue.queue().empty());
  EXPECT_FALSE(stage.app().hasBackgroundTasks());
  EXPECT_TRUE(sharers().tumblr.authentIsNeeded());
}

}  // namespace
