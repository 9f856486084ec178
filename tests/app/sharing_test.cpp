// A drawing goes to the networks by the controls that the user has: the classic dialog and the envelope.

#include <QDir>

#include "extras/contest/vote_follow_up.h"
#include "extras/panels/share_dialog.h"
#include "kit/overlay.h"
#include "screens/gallery/gallery_screen.h"
#include "services/desktop/photo_library.h"
#include "services/replaceable.h"
#include "services/secrets/secrets.h"
#include "sharing/community/screens/community_activity.h"
#include "sharing/dialogs/instagram_activity.h"
#include "sharing/dialogs/posted_badge.h"
#include "sharing/dialogs/push_offer.h"
#include "sharing/dialogs/sharing_dialog.h"
#include "sharing/upload/sharers.h"
#include "tests/app/application_stage.h"
#include "tests/support/played_networks.h"
#include "tests/support/recorded_desktop.h"
#include "tests/support/screens.h"
#include "ui/grid/grid_view.h"

namespace {

struct SharingScreens : ApplicationStage {
  std::optional<PlayedNetworks> networks;

  void SetUp() override {
    start();
    paint({{300, 300}, {600, 400}});
    app().defaults.set("QuilloraInfoLegacyShare", 1);
    app().defaults.set("QuilloraShareHelp", 3);
  }
  void TearDown() override {
    networks.reset();
    end();
  }

  void share(const char* destination, double then = 1) {
    screen().share();
    wait(0.3);
    tap(destination, then);
  }
  void type(const QString& text) {
    TextField& field = *viewWithKindOfClass<TextField>(*stage->root().subviews().last());
    field.becomeFirstResponder();
    field.setText(text);
  }
  bool says(const char* text) { return question().simplified().contains(text); }
  bool showsBadge() { return viewWithKindOfClass<QuilloraSharingPosted>(stage->root()) != nullptr; }
  qsizetype requests() { return networks->server.requests.size(); }

  void openEnvelope() {
    if (!screen().isGalleryOnScreen()) screen().openGallery();
    wait(1);
    dynamic_cast<QuilloraFileManagerViewController&>(screen().fileManagerViewController()).shareDrawing(1);
    wait(1.5);
  }
  void stamp(const QString& name, QPointF to = {400, 150}) {
    stage->drag({stage->place("stamp." + name), to});
    wait(1);
  }
  bool isOnEnvelope(const QString& name) { return stage->place("stamp." + name).y() < 290; }
  bool sendEnvelope() {  // answers whether the postmark showed
    stage->drag({{512, 430}, {512, 300}}, 0.1);
    bool marked = false;
    for (int tenth = 0; tenth < 35; ++tenth, wait(0.1)) marked |= stage->root().subviews().last()->name() == "posted";
    return marked;
  }
};

TEST_F(SharingScreens, WithoutSettingsEachNetworkSaysSoAndNothingIsSent) {
  for (const char* network : {"Facebook", "Twitter", "Tumblr", "Flickr", "Picasa", "Dropbox"}) {
    share(network, 0.6);
    EXPECT_TRUE(says(qPrintable(QString(network) + " isn't set up"))) << question().toStdString();
    tap("OK", 0.3);
  }
  EXPECT_EQ(network().requestCount(), 0);
  EXPECT_FALSE(QuilloraSharingDialog::isDisplayed());

  screen().share();
  wait(0.3);
  tap(20, 400);
  EXPECT_FALSE(isScreenCovered());
  share("More");
  EXPECT_TRUE(stage->find("Photoshop"));
}

TEST_F(SharingScreens, TumblrAsksForBlogAndCaptionAndConfirmsOnlySuccess) {
  networks.emplace(*stage);
  networks->blogs = R"([{"url": "https://other.example/"}, {"url": "https://garden.example/"}])";
  share("Tumblr");
  networks->consent("tumblr");
  tap("garden.example");
  const qsizetype before = requests();
  cancelTopOverlay();
  wait(1);
  EXPECT_EQ(requests(), before);

  share("Tumblr");
  type("Poppies");
  photo("caption");
  networks->uploaded.manner = ServedReply::Held;
  tap("OK", 1.5);
  EXPECT_EQ(requests(), before + 1);
  EXPECT_TRUE(networks->judged.last().contains("granted|type=photo|caption=Poppies|tags=MorvaneQuillora"));
  EXPECT_FALSE(showsBadge() || isScreenCovered()) << "drawing goes on";
  networks->server.release();
  wait(0.5);
  EXPECT_TRUE(says("Saved to Tumblr"));
  wait(1.5);

  networks->uploaded = {.status = 500};
  share("Tumblr");
  tap("Choose your blog", 1);
  tap("other.example");
  tap("OK", 1);
  EXPECT_EQ(networks->server.requests.last().path(), "/v2/blog/other.example/post");
  EXPECT_TRUE(says("The upload to Tumblr failed"));
  EXPECT_FALSE(showsBadge());
}

TEST_F(SharingScreens, AnAccountAsksForItsTokenAndPostsOnlyWhatIsAccepted) {
  networks.emplace(*stage);
  share("Facebook");
  type("friendly");
  tap("OK", 1);
  tap("Cancel");
  EXPECT_EQ(requests(), 0);
  share("Facebook");
  photo("compose");
  tap("Post", 1);
  ASSERT_EQ(requests(), 1);
  EXPECT_TRUE(networks->judged[0].startsWith("access_token=friendly|source="));
}

TEST_F(SharingScreens, HowAnUploadEndedIsToldWhenTheStrokeIsDone) {
  networks.emplace(*stage);
  sharers().facebook.setAuthValue("friendly", "accessToken");
  for (const auto& [status, told] : {std::pair(200, "Saved to Facebook"), {500, "The upload to Facebook failed"}}) {
    networks->uploaded = {.status = status, .manner = ServedReply::Held};
    share("Facebook");
    tap("Post", 1);
    for (const char* step : {"down=300,300", "move=400,300"}) play(*stage, step);
    networks->server.release();
    wait(1);
    EXPECT_FALSE(isScreenCovered() || showsBadge());
    play(*stage, "up");
    wait(0.7);
    EXPECT_TRUE(says(told));
    wait(2);
  }
}

TEST_F(SharingScreens, AClosingWindowWaitsForItsUploadsAndTellsOfAFailure) {
  struct Case {
    int status;
    const char *says, *tap;
  };
  for (const Case& expected : {Case{200, "", nullptr},
                               {500, "The upload to Facebook failed", "OK"},
                               {0, "Sending your drawing", "Close all the same"}}) {
    networks.emplace(*stage);
    networks->uploaded = {.status = expected.status, .manner = ServedReply::Held};
    sharers().facebook.setAuthValue("friendly", "accessToken");
    share("Facebook");
    tap("Post", 1);
    bool hasLeft = false;
    delegate->quit([&] { hasLeft = true; });
    wait(1);
    EXPECT_FALSE(hasLeft);
    EXPECT_TRUE(says("Sending your drawing"));
    if (expected.status) networks->server.release();
    wait(1);
    EXPECT_TRUE(says(expected.says)) << question().toStdString();
    EXPECT_EQ(hasLeft, !expected.tap);
    if (expected.tap) tap(expected.tap);
    EXPECT_TRUE(hasLeft);
    networks.reset();
    end();
    start();
  }
}

TEST_F(SharingScreens, AFailureCanBeReadHoweverLateItComes) {
  for (const double seconds : {9.5, 15.}) {  // after the window was closed
    networks.emplace(*stage);
    networks->uploaded = {.status = 500, .manner = ServedReply::Held};
    sharers().facebook.setAuthValue("friendly", "accessToken");
    share("Facebook");
    tap("Post", 1);
    bool hasLeft = false;
    delegate->quit([&] { hasLeft = true; });
    wait(seconds);
    networks->server.release();
    wait(10);
    EXPECT_TRUE(says("The upload to Facebook failed")) << question().toStdString();
    EXPECT_FALSE(hasLeft);
    wait(30);
    EXPECT_TRUE(hasLeft) << "nobody is there to read it";
    networks.reset();
    end();
    start();
  }
}

TEST_F(SharingScreens, PicasaAsksAgainForAnEmptyPasswordButNotWithoutANetwork) {
  networks.emplace(*stage);
  share("Picasa");
  type("ann");
  photo("picasa");
  tap("OK");
  EXPECT_TRUE(says("password is wrong"));
  tap("OK");
  EXPECT_TRUE(says("Please enter your cloud account")) << question().toStdString();
  tap("Cancel");
  networks->setOnline(false);
  share("Picasa");
  EXPECT_TRUE(says("Network is not reachable!"));
  EXPECT_EQ(requests(), 0);
}

TEST_F(SharingScreens, ALockedKeyringIsWaitedForButCanBeLeft) {
  struct LockedKeyring : Secrets {
    std::vector<Read> asked;
    void fetch(const Name&, Read done) override { asked.push_back(std::move(done)); }
  };
  networks.emplace(*stage);
  LockedKeyring& keyring = replaceService<Secrets, LockedKeyring>();
  for (const bool isLeft : {true, false}) {
    share("Facebook");
    EXPECT_TRUE(says("Authenticating..."));
    if (isLeft) tap("Cancel");
    std::exchange(keyring.asked, {}).back()(isLeft ? "" : "friendly");
    wait(1);
    EXPECT_EQ(stage->find("Post") != nullptr, !isLeft);
    EXPECT_EQ(isScreenCovered(), !isLeft);
  }
}

TEST_F(SharingScreens, OneDrawingOfTheGalleryGetsTheClassicDialog) {
  screen().openGallery();
  wait(1);
  const auto choose = [this](const char* destination) {
    tap("gallery.share");
    stage->tap(*viewWithKindOfClass<QuilloraGridView>(stage->root())->elementAtIndex(1));
    tap("Share");
    tap(destination, 1);
  };
  choose("Photos");
  const QStringList saved = QDir(photoLibraryFolder() + "/Quillora").entryList(QDir::Files);
  EXPECT_EQ(saved.filter("Flat").size(), 1);
  EXPECT_FALSE(saved.filter("Layer").isEmpty());
  wait(2);
  choose("Delete");
  tap("Delete", 1);
  EXPECT_EQ(store()->numberOfDrawingsInFolder(-1), 1);
}

TEST_F(SharingScreens, DropboxGetsTheLayersAndThePushOfferFollows) {
  const QTemporaryDir dropbox;
  stage->set("dropbox/folder", dropbox.path());
  int offers = 0;
  PushOffer::shared().offered.connect(delegate.get(), "count", [&] { ++offers; });
  share("Dropbox");
  EXPECT_TRUE(says("Find your drawings"));
  tap("OK", 3);
  share("Dropbox", 3);
  EXPECT_FALSE(isScreenCovered());
  const QDir folder(dropbox.filePath("Applications/Quillora"));
  EXPECT_EQ(folder.entryList(QDir::AllEntries | QDir::NoDotAndDotDot).size(), 2);
  EXPECT_EQ(offers, 2);
}

TEST_F(SharingScreens, TheEnvelopeSendsToItsStampsAndIsMarkedOnlyAfterSuccess) {
  networks.emplace(*stage);
  openEnvelope();
  EXPECT_FALSE(sendEnvelope());
  stamp("photo", {250, 150});  // half over the edge
  EXPECT_FALSE(isOnEnvelope("photo"));
  stamp("dropbox");
  EXPECT_TRUE(says("Dropbox isn't set up"));
  tap("OK");
  stamp("tumblr");
  tap("Cancel", 1.5);
  stamp("community");
  tap("Cancel");
  for (const char* name : {"dropbox", "tumblr", "community"}) EXPECT_FALSE(isOnEnvelope(name)) << name;

  stamp("photo");
  stamp("flickr", {600, 150});
  networks->consent("flickr");
  type("Lake");
  tap("OK");
  photo("envelope");
  EXPECT_TRUE(sendEnvelope());
  EXPECT_TRUE(networks->judged.last().contains("granted|title=Lake|tags=MorvaneQuillora|is_public=0|is_friend=1"));
  EXPECT_EQ(QDir(photoLibraryFolder() + "/Quillora").entryList(QDir::Files).size(), 1);
  EXPECT_FALSE(isScreenCovered());

  networks->uploaded.status = 401;
  openEnvelope();
  EXPECT_TRUE(isOnEnvelope("flickr"));
  EXPECT_FALSE(sendEnvelope());
  EXPECT_TRUE(says("The sign-in to Flickr failed"));
  tap("OK");
  openEnvelope();
  EXPECT_TRUE(isOnEnvelope("photo") && !isOnEnvelope("flickr"));
  tap(700, 100, 1);
  EXPECT_FALSE(isScreenCovered());
}

TEST_F(SharingScreens, TheEnvelopeGoesWithTheGalleryButWhatWasSentArrives) {
  for (const bool isSent : {false, true}) {
    openEnvelope();
    if (!isSent) stamp("photo");
    ASSERT_TRUE(isOnEnvelope("photo"));
    if (isSent) confirmTopOverlay();
    screen().fileManagerViewController().cleanAndClose();
    EXPECT_FALSE(isScreenCovered());
    wait(4);
    EXPECT_EQ(QDir(photoLibraryFolder() + "/Quillora").entryList(QDir::Files).size(), int(isSent));
  }
  openEnvelope();
  cancelTopOverlay();
  wait(1);
  tap("Folders", 1);  // the gallery has its buttons back
  EXPECT_FALSE(viewWithKindOfClass<QuilloraGridView>(stage->root()));
}

TEST_F(SharingScreens, DoubleClicksOnTheWayPaintNothingAndPostOnce) {
  networks.emplace(*stage);
  networks->blogs = R"([{"url": "https://other.example/"}, {"url": "https://garden.example/"}])";
  const QImage before = Share::ofCanvas().thumbnail;
  const auto doubleClick = [this](const char* title) {
    const QPointF place = stage->place(title);
    tap(place.x(), place.y(), 0.05);
    tap(place.x(), place.y(), 1.5);
  };
  screen().share();
  wait(0.3);
  doubleClick("Tumblr");
  networks->consent("tumblr");
  doubleClick("garden.example");
  doubleClick("OK");
  EXPECT_EQ(networks->judged.filter("type=photo").size(), 1);
  EXPECT_TRUE(Share::ofCanvas().thumbnail == before);
}

TEST_F(SharingScreens, ManyBlogsAreChosenFromAMenu) {
  networks.emplace(*stage);
  QByteArrayList blogs;
  for (int i = 0; i < 20; ++i)
    blogs << R"({"url": "https://evening-sketches-)" + QByteArray::number(i) + R"(.example/"})";
  networks->blogs = '[' + blogs.join(',') + ']';
  share("Tumblr");
  networks->consent("tumblr");
  photo("blogs");
  cancelTopOverlay();
  wait(1);
  EXPECT_FALSE(isScreenCovered());
  share("Tumblr");
  tap("evening-sketches-2.example", 1);
  tap("OK", 1);
  EXPECT_EQ(networks->server.requests.last().path(), "/v2/blog/evening-sketches-2.example/post");
}

TEST_F(SharingScreens, TheCommunitysTileHasItsPictureAndRoundCorners) {
  const QImage tile = activitySettingsImage(QuilloraCommunityActivity(Share::ofCanvas())).pixels;
  EXPECT_EQ(tile.width(), 29 * app().device.scale);
  EXPECT_EQ(tile.pixelColor(0, 0).alpha(), 0);
  EXPECT_NE(tile, activitySettingsImage({.image = "Layers"}).pixels);
}

TEST_F(SharingScreens, TheShareCardIsSwipedAwayOnlyFromFarEnough) {
  struct Listener : Object, QuilloraShareDialogViewControllerDelegate {
    int cancelled = 0;
    void shareDialogCancelledByUser(Card&) override { ++cancelled; }
  };
  const auto listener = make<Listener>();
  const auto card = make<QuilloraShareDialogViewController>("Title", "Text", DialogStyle::Light);
  card->shareDelegate = listener;
  card->displayAnimatedAboveView(stage->root());
  wait(0.5);
  const QRectF rest = card->dialogView().frame();
  const QPointF grip = rest.topRight() + QPointF(-30, 20);
  for (const auto& [way, cancelled] : {std::pair(-80, 0), {150, 0}, {-130, 1}}) {
    stage->drag({grip, grip + QPointF(way, 0)}, 1);
    wait(0.5);
    EXPECT_EQ(listener->cancelled, cancelled) << way;
    EXPECT_EQ(card->dialogView().frame() == rest, !cancelled) << way;
  }
}

TEST_F(SharingScreens, ABadgeThatIsTappedAwayEndsOnce) {
  int ends = 0;
  make<QuilloraSharingPosted>(QuilloraSharingPostedType::Community, [&] { ++ends; })->showOnView(stage->root(), true);
  wait(2);
  EXPECT_TRUE(says("Well done!"));
  photo("well done");
  tap(512, 384);
  EXPECT_FALSE(showsBadge());
  wait(3);
  EXPECT_EQ(ends, 1);
}

TEST_F(SharingScreens, AVoteIsAskedForOnlyIfTheUserChoosesInTime) {
  stage->set("contest/server", "https://contest.example/api");
  const auto followUp = make<VoteFollowUp>();
  for (const int late : {2, 125}) {
    const int post = followUp->addPost();
    followUp->picasaSharingDidSucceed(post, 7);
    for (int second = 0; second < late; ++second) loop().step(1);
    followUp->choose(post, VoteFollowUp::State::Mail, {});
    wait(1.5);
    ASSERT_EQ(stage->desktop().mails.size(), 1);
  }
  EXPECT_TRUE(stage->desktop().mails[0].body.endsWith("https://contest.example/quillora/image.php?id=7"));
}

TEST_F(SharingScreens, AVoteIsAskedForWhereTheUserChose) {
  using State = VoteFollowUp::State;
  networks.emplace(*stage);
  stage->set("contest/server", "https://contest.example/api");
  sharers().twitter.setAuthValue("granted", "accessKey");
  sharers().twitter.setAuthValue("second+secret", "accessSecret");
  sharers().facebook.setAuthValue("friendly", "accessToken");
  int offers = 0;
  PushOffer::shared().offered.connect(delegate.get(), "count", [&] { ++offers; });
  const auto followUp = make<VoteFollowUp>();
  const QString link = "https://contest.example/quillora/image.php?id=7";
  for (const auto& [state, index, words] :
       {std::tuple(State::Twitter, 7, "status=Please vote for my drawing!\n" + link),
        {State::Facebook, 7, "message=Please vote for my drawing: " + link},
        {State::Declined, 7, QString()},
        {State::Twitter, -1, QString()}}) {
    const int post = followUp->addPost();
    followUp->choose(post, state, "png");
    followUp->picasaSharingDidSucceed(post, index);
    wait(1);
    EXPECT_EQ(isScreenCovered(), !words.isEmpty());
    if (words.isEmpty()) continue;
    tap("Post", 1);
    EXPECT_TRUE(networks->judged.last().contains(words)) << networks->judged.last().toStdString();
  }
  EXPECT_EQ(offers, 3);
  followUp->picasaSharingDidFail(followUp->addPost());
  EXPECT_TRUE(says("Unable to send your drawing."));
}

TEST_F(SharingScreens, InstagramIsOfferedOnlyWithAWayThere) {
  const Share drawing = Share::ofCanvas();
  EXPECT_FALSE(QuilloraInstagramActivity(drawing, "Look", {}).isOffered);
  QImage received;
  const auto handOver = [&](const QByteArray& png, const QString&) { received.loadFromData(png); };
  QuilloraInstagramActivity(drawing, "Look", handOver).performActivity(drawing, [](bool) {});
  wait(1);
  EXPECT_FALSE(received.isNull());
}

}  // namespace
