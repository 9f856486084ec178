#include <gtest/gtest.h>

#include <QBuffer>

#include "extras/promotion/other_apps.h"
#include "extras/promotion/start_screens.h"
#include "kit/overlay.h"
#include "services/bundle_info.h"
#include "tests/support/loopback_server.h"
#include "tests/support/recorded_desktop.h"
#include "tests/support/sample_catalogue.h"
#include "tests/support/stage.h"
#include "ui/help/promotion/ad_view.h"

namespace {
using State = AdManager::State;

QByteArray smallPicture() {
  QImage picture(4, 4, QImage::Format_RGB32);
  picture.fill(Qt::red);
  QBuffer file;
  picture.save(&file, "PNG");
  return file.data();
}

struct Promotion : testing::Test {
  QStringList listed() {
    QStringList names;
    for (const AdMorvaneAppAds* other : catalogue.appsToDisplayOnOtherApps()) names << other->name;
    return names;
  }
  void serve(const QByteArray& xml, ServedReply::Manner manner = ServedReply::Whole) {
    stage.set("promotion/server", server.address().toString());
    stage.set("store/lookup", server.address().toString());
    server.on("/Ads/addata-v4.xml", {.body = xml, .manner = manner});
  }
  void tap(const char* name) {
    stage.tap(name);
    stage.step(2);
  }
  void SetUp() override { stage.set("store/site", "https://store.example"); }

  Stage stage;
  LoopbackServer server;
  AdManager& catalogue = AdManager::sharedManager();
};

TEST_F(Promotion, AsShippedNothingIsListedAskedOrShown) {
  catalogue.checkAds();
  stage.wait(11);
  EXPECT_EQ(catalogue.state(), State::Idle);
  EXPECT_EQ(network().requestCount(), 0);
  EXPECT_FALSE(VeskAdView::showOnBoardingOnView(stage.root(), "Basic"));
  EXPECT_FALSE(make<AdInterstitialViewController>()->setup());
}

TEST_F(Promotion, RunningCampaignsComeFirstAndWhatIsInstalledOrToComeNotAtAll) {
  const QString running = "<date>01/01/2001</date><end-date>01/01/2999</end-date>";
  stage.desktop().schemes << "myapp";
  installCatalogue({"old", "a", "quillora", "b", "my_app_free", "soon", "old"},
                   "<a>" + running + "</a><b>" + running + "</b><soon><date>01/01/2999</date></soon>");
  EXPECT_EQ(listed(), QStringList({"b", "a", "old"}));
  for (const auto& [name, index] : {std::pair("b", 0), {"old", 2}, {"soon", -1}, {"unheard_of", -1}})
    EXPECT_EQ(catalogue.indexForOtherAppName(name), index) << name;
  EXPECT_TRUE(catalogue.appsToDisplayOnBanner().isEmpty());

  const AdMorvaneAppAds open{.date = {2024, 3, 1}};
  EXPECT_TRUE(open.isAppCampaignActive(QDate(2024, 3, 6).startOfDay()));
  EXPECT_FALSE(open.isAppCampaignActive(QDate(2024, 3, 6).startOfDay().addSecs(1)));
}

TEST_F(Promotion, TheServersCopyShowsAtTheNextCheckAndIsAskedOnceADay) {
  serve(catalogueOf({"pets", "broken"},
                    "<pets><id>7</id><title>Cats &amp; Dogs</title></pets><broken><free>true</free></broken>",
                    server.address("/art/").toString()));
  server.on("/art/tall/pets_start_ipad.png", {.body = smallPicture()});
  server.on("/art/tall/broken_start_ipad.png", {.body = "<html>"});
  server.handle("/lookup", [](const ServedRequest& request) {
    return ServedReply{.body = request.query("id") == "7" ? R"({"results":[{"averageUserRating":4.5}]})" : "{}"};
  });
  catalogue.checkAds();
  stage.wait(11);
  EXPECT_EQ(catalogue.state(), State::UpToDate);
  EXPECT_TRUE(listed().isEmpty());

  server.requests.clear();
  catalogue.checkAds();
  stage.wait(11);
  EXPECT_TRUE(server.requests.isEmpty());
  ASSERT_EQ(listed(), QStringList{"pets"});
  EXPECT_EQ(catalogue.appsToDisplayOnOtherApps()[0]->appTitle, "Cats & Dogs");
  EXPECT_EQ(catalogue.appsToDisplayOnOtherApps()[0]->rating(), 2);

  catalogue.checkAds(true);
  stage.settle();
  EXPECT_EQ(server.requests.size(), 2) << "the catalogue, and only the picture that is still missing";
}

TEST_F(Promotion, ABadAnswerLeavesTheCachedCopy) {
  installSampleCatalogue();
  const QByteArray whole = catalogueOf({"other"}, "<other><id>1</id></other>");
  for (const QByteArray& body :
       {QByteArray(), whole.chopped(20), QByteArray("<html><body/></html>"), whole + QByteArray(2 << 20, ' ')}) {
    serve(body);
    catalogue.checkAds(true);
    stage.settle();
    EXPECT_EQ(catalogue.state(), State::Unreadable) << body.left(40).toStdString();
    EXPECT_EQ(listed().size(), 2);
  }
  serve(whole, ServedReply::Cut);
  catalogue.checkAds(true);
  stage.settle();
  EXPECT_EQ(listed().size(), 2);
  EXPECT_FALSE(app().defaults.value("AdManagerNextCheck").isValid());
}

TEST_F(Promotion, AHostileCatalogueSteersNoPathOrAddress) {
  serve(catalogueOf({"../../escape", "evil"}, "<evil><id>1&amp;x=/../</id><date>13/45</date></evil>", "file:///etc/"));
  catalogue.checkAds(true);
  stage.settle();
  EXPECT_EQ(catalogue.state(), State::UpToDate);
  EXPECT_EQ(network().requestCount(), 1);
  EXPECT_EQ(AdMorvaneAppAds::morvaneAppAdsWithName("morvane_global", false).ads.size(), 1);
  EXPECT_EQ(AdMorvaneAppAds::morvaneAppAdsWithName("evil", false).date.year(), 1970);
}

TEST_F(Promotion, TheDeckLeadsToTheStoreUntilItIsDeclined) {
  installSampleCatalogue();
  ASSERT_TRUE(VeskAdView::showOnBoardingOnView(stage.root(), "Basic"));
  stage.step(1);
  confirmTopOverlay();
  stage.step(1);
  tap("More info");
  EXPECT_EQ(stage.desktop().opened, QList{QUrl("https://store.example/app/id22")});

  ASSERT_TRUE(VeskAdView::showOnBoardingOnView(stage.root(), "Facebook"));
  stage.step(1);
  tap("Don't ask again");
  EXPECT_FALSE(VeskAdView::showOnBoardingOnView(stage.root(), "Basic"));
}

TEST_F(Promotion, ABannerIsWhatAFreeApplicationShowsAtFullSize) {
  using enum AdMorvaneAppAds::AdType;
  for (const bool isFree : {true, false}) {
    AdMorvaneAppAds owner{.name = "owner", .isFree = isFree};
    owner.addAd("large", Fullscreen);
    owner.addAd("small", Regular);
    owner.addAd("large", Regular);  // is there already
    EXPECT_EQ(owner.isBanner("large"), isFree);
    EXPECT_FALSE(owner.isBanner("small") || owner.isRegular("large"));
    EXPECT_TRUE(owner.description().contains("ads:large,small]")) << owner.description().toStdString();
  }
  const AdMorvaneAppAds large{.name = "large"};
  EXPECT_TRUE(large.bannerImage().isNull());
  ASSERT_TRUE(app().files.write(AdMorvaneAppAds::cachePath(large.bannerImageName()), smallPicture()));
  EXPECT_FALSE(large.bannerImage().isNull());
}

TEST_F(Promotion, TheRateDialogHasOneCardAndNeedsARunningCampaign) {
  catalogue.rateThisAppWithDialogView(stage.root());
  EXPECT_FALSE(VeskAdView::isDisplayed());
  installSampleCatalogue();
  catalogue.rateThisAppWithDialogView(stage.root());
  ASSERT_TRUE(VeskAdView::isDisplayed());
  stage.step(1);
  confirmTopOverlay();  // there is no next card
  stage.step(1);
  EXPECT_FALSE(VeskAdView::isDisplayed());
}

TEST_F(Promotion, TheAnswerToTheRateQuestionIsKeptUnlessItIsLater) {
  using enum AdManager::RateAnswer;
  stage.set("store/app_id", "5");
  catalogue.rateQuestionWasAnswered(Later);
  EXPECT_TRUE(app().defaults.stringForKey("AdManagerRated").isEmpty());
  catalogue.rateQuestionWasAnswered(Rate);
  EXPECT_EQ(app().defaults.stringForKey("AdManagerRated"), buildNumber(app().bundle));
  EXPECT_EQ(stage.desktop().opened, QList{QUrl("https://store.example/app/id5")});
}

TEST_F(Promotion, FewStarsAskForAMailAndManyLeadToTheStore) {
  stage.set("store/app_id", "5");
  int mails = 0;
  for (const char* star : {"Rate#2", "Rate#5"}) {
    ASSERT_TRUE(VeskAdView::showOnBoardingOnView(stage.root(), "Rate", 0, {}, {.displayMail = [&] { ++mails; }}));
    stage.step(1);
    const Weak<Control> first = static_cast<Control*>(stage.find("Rate#1"));
    stage.tap(star);
    stage.step(0.5);
    EXPECT_TRUE(first->highlighted());
    if (mails == 0) stage.tap("OK");
    stage.step(2);
  }
  EXPECT_EQ(mails, 1);
  EXPECT_EQ(stage.desktop().opened, QList{QUrl("https://store.example/app/id5")});
}

TEST_F(Promotion, TheListOpensTheStoreUnlessItsDelegateObjects) {
  struct Objector : Object, AdOtherAppsViewControllerDelegate {
    bool otherAppsViewControllerWillGoToAppstore(AdOtherAppsViewController&, const QString&) override { return false; }
  };
  installSampleCatalogue();
  const auto list = make<AdOtherAppsViewController>();
  stage.root().addSubview(list->viewRef());
  stage.step(1);
  tap("Get");
  const auto objector = make<Objector>();
  list->delegate = objector;
  tap("Get");
  EXPECT_EQ(stage.desktop().opened, QList{QUrl("https://store.example/app/id11")});
}

TEST_F(Promotion, OnATabletOneApplicationStandsBesideTheList) {
  installSampleCatalogue();
  QImage(700, 652, QImage::Format_RGB32)
      .save(AdMorvaneAppAds::cachePath(AdMorvaneAppAds::morvaneAppAdsWithName("second", true).iPadImageName()));
  catalogue.checkAds();
  const auto list = make<AdOtherAppsViewController>();
  stage.root().addSubview(list->viewRef());
  stage.step(1);
  const QPointF feature = stage.place("More info#1");
  EXPECT_LT(feature.x(), 366);
  EXPECT_GT(stage.place("Get").x(), 366);
  stage.tap(feature);
  EXPECT_EQ(stage.desktop().opened, QList{QUrl("https://store.example/app/id22")});
}

TEST_F(Promotion, TheContestIsAnnouncedThreeTimesWhereThereIsOne) {
  app().device.country = "FR";
  QString shown;
  for (int start = 0; start < 5; ++start) {
    if (start == 1) stage.set("contest/server", "https://contest.example");
    const auto screen = make<AdStartViewController>();
    stage.root().addSubview(screen->viewRef());
    stage.step(0.1);
    shown += screen->image->image().isNull() ? '-' : 'C';
    screen->view().removeFromSuperview();
  }
  EXPECT_EQ(shown, "-CCC-");
}

TEST_F(Promotion, TheInterstitialLeadsToTheStoreIfThereIsSomethingToShow) {
  const auto screen = make<AdInterstitialViewController>();
  EXPECT_FALSE(screen->setup());
  installCatalogue({"only"}, "<only><id>11</id></only>");
  ASSERT_TRUE(screen->setup());
  stage.root().addSubview(screen->viewRef());
  tap("More info");
  EXPECT_EQ(stage.desktop().opened, QList{QUrl("https://store.example/app/id11")});
}

TEST_F(Promotion, TheStartScreenShowsHelpEveryThirdTimeAndLeavesOnce) {
  struct Owner : Object, AdStartViewControllerDelegate {
    int dismissals = 0;
    void startViewControllerWillDismiss(AdStartViewController&) override { ++dismissals; }
  };
  installSampleCatalogue();
  const auto owner = make<Owner>();
  QString shown;
  for (int start = 0; start < 7; ++start) {
    const auto screen = make<AdStartViewController>();
    screen->delegate = owner;
    screen->helpScreens = {"more-help.jpeg"};
    stage.root().addSubview(screen->viewRef());
    stage.step(4);
    EXPECT_EQ(owner->dismissals, start == 0 ? 0 : 1);
    stage.step(2);
    shown += screen->image->image().pixels.width() == 1536 ? 'H' : 'p';
    screen->view().removeFromSuperview();
  }
  EXPECT_EQ(shown, "HppHppH");
}

}  // namespace
