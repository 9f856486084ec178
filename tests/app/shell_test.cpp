// What the application shows and sends by itself: the splash, remote configuration, reviews, promotion, push.

#include <QJsonDocument>
#include <QRegularExpression>

#include "app/launch/app_data.h"
#include "app/launch_reports.h"
#include "app/push/pushed_message.h"
#include "app/shell_bridge.h"
#include "kit/overlay.h"
#include "services/analytics/app_configuration.h"
#include "services/analytics/data_analytics.h"
#include "services/replaceable.h"
#include "services/secrets/secrets.h"
#include "tests/app/application_stage.h"
#include "tests/support/loopback_server.h"
#include "tests/support/recorded_desktop.h"
#include "ui/common/widgets/html_view.h"
#include "ui/help/decks/help_view.h"

namespace {

struct Shell : ApplicationStage {
  LoopbackServer server;
  int finished = 0;

  void bareStage() { stage = std::make_unique<Stage>(StageSetup{.home = home.path()}); }
  void connect(const ServedReply& configuration) {
    stage->set("analytics/address", server.address("/events").toString());
    stage->set("configuration/server", server.address().toString());
    stage->set("configuration/document", "abcdefghijkl");
    stage->set("store/site", "https://store.example");
    stage->set("store/app_id", "7");
    stage->set("store/companion_id", "8");
    server.on("/events", {});
    server.on("/AppConfig/abcdefghijkl", configuration);
  }
  void showSplash() {
    ShellBridge::shared().showSplashViewController([this] { ++finished; });
    wait(1);
  }
  int sent(const QString& event) {
    return int(std::ranges::count_if(server.requests, [&](const ServedRequest& request) {
      return QJsonDocument::fromJson(request.body)["event"] == event;
    }));
  }
  void visitGallery() {
    screen().openGallery();
    wait(1);
  }
  void leaveGallery() {
    screen().fileManagerViewController().cleanAndClose();
    wait(2);
  }
};

TEST_F(Shell, TheFirstStartHasThreePagesAndFilesWaitForThem) {
  start();
  showSplash();
  const QString picture = home.filePath("handed over.png");
  QImage pixels(40, 30, QImage::Format_RGB32);
  pixels.fill(Qt::red);
  ASSERT_TRUE(pixels.save(picture));
  const int before = drawings();
  delegate->applicationOpenFiles({picture});
  cancelTopOverlay();
  tap("continue", 0.05);
  tap("continue", 1.5);  // before the first page is there
  EXPECT_TRUE(stage->find("onboarding_2_title"));
  confirmTopOverlay();
  wait(1);
  EXPECT_TRUE(stage->find("onboarding_3_title"));
  EXPECT_EQ(drawings(), before);
  tap("continue", 3);
  EXPECT_EQ(finished, 1);
  EXPECT_GT(drawings(), before);

  restart();
  showSplash();
  const QPointF button = stage->place("continue");
  tap(button.x(), button.y(), 0);
  tap(button.x(), button.y(), 1);
  EXPECT_EQ(finished, 2);
  EXPECT_FALSE(isScreenCovered());
}

TEST_F(Shell, AMovieBehindThePagesOfTheFirstStartLeavesTheDrawingFree) {
  hints = true;
  start();
  ShellBridge::shared().showSplashViewController([] { offerHelpDeck("help.movie"); });
  wait(1);
  for (int page = 0; page < 4; ++page) tap("continue", 1);
  ASSERT_TRUE(QuilloraHelpView::isDisplayed());
  EXPECT_FALSE(stage->find("continue"));
  tap("Skip", 1);
  EXPECT_FALSE(isScreenCovered());
}

TEST_F(Shell, ALargeDrawingThatOpensAtTheStartLeavesTheGreetingInReach) {
  start();
  AppData::setDidSeeOnboarding();
  showSplash();
  screen().drawingIsComing({}, 0.2);
  wait(3);
  tap("continue", 3);
  EXPECT_EQ(finished, 1);
  EXPECT_TRUE(question().contains("Opening your drawing"));
  screen().drawingHasCome();
  wait(1);
  EXPECT_FALSE(isScreenCovered());
}

TEST_F(Shell, NoCardFlashesForADrawingThatIsNearlyOpen) {
  start();
  for (const auto& [part, isTold] : {std::pair(0.3, true), {0.95, false}}) {
    for (int tenths = 1; tenths <= 12; ++tenths) {
      screen().drawingIsComing({}, part * tenths / 12);
      wait(0.1);
    }
    EXPECT_EQ(question().contains("Opening your drawing"), isTold) << part;
    screen().drawingHasCome();
    wait(1);
  }
  screen().drawingIsComing({}, 0.95);
  wait(3);
  EXPECT_TRUE(question().contains("Opening your drawing")) << "it stands still";
}

TEST_F(Shell, WithoutSettingsNothingIsSentOrAsked) {
  start();
  AppData::setDidSeeOnboarding();
  showSplash();
  tap("continue");
  for (int visit = 0; visit < 7; ++visit) {
    visitGallery();
    leaveGallery();
    ASSERT_FALSE(isScreenCovered());
  }
  delegate->push().registerForNotifications();
  EXPECT_EQ(network().requestCount(), 0);
  EXPECT_TRUE(KWDataAnalytics::shared().keychainID().isEmpty());
}

TEST_F(Shell, ContinueComesWhateverTheServerDoes) {
  const struct {
    const char* what;
    ServedReply reply;
    bool isTestMode = false;
  } cases[] = {{"test mode", {.body = R"({"hideTestLabels": false, "logsType": "silent"})"}, true},
               {"no answer", {.manner = ServedReply::Held}},
               {"torn", {.body = R"({"hideTestLabels": false})", .manner = ServedReply::Cut}},
               {"no document", {.status = 404}},
               {"no object", {.body = "[1]"}},
               {"wrong type", {.body = R"({"hideTestLabels": false, "ratingMultiple": 1.5})"}},
               {"huge", {.body = R"({"hideTestLabels": false})" + QByteArray(1 << 20, ' ')}}};
  for (const auto& each : cases) {
    end();
    bareStage();
    connect(each.reply);
    showSplash();
    EXPECT_TRUE(stage->find("continue")) << each.what;
    EXPECT_EQ(stage->find("Reset") != nullptr, each.isTestMode) << each.what;
    EXPECT_EQ(ConfigurationManager::shared().quilloraAdMultiple(), 7) << each.what;
  }
}

TEST_F(Shell, AnEarlierInstallationIsReportedOnceAndResetForgetsIt) {
  bareStage();
  connect({.body = R"({"hideTestLabels": false})"});
  secrets().write("analytics", "keychainID", "before");
  AppData::setDidSeeOnboarding();
  showSplash();
  EXPECT_EQ(sent("ce_splashscreen_did_appear"), 1);
  EXPECT_EQ(KWDataAnalytics::shared().userID(), "before");
  tap("Reset", 1);
  EXPECT_EQ(sent("ce_user_installed_before_has_keychain"), 1);
  EXPECT_NE(KWDataAnalytics::shared().userID(), "before");
  EXPECT_FALSE(AppData::didSeeOnboarding());

  const QString newcomer = KWDataAnalytics::shared().userID();
  DrawingPimmAppDelegate::resetKeychain();
  EXPECT_NE(KWDataAnalytics::shared().userID(), newcomer);
}

TEST_F(Shell, EachStartIsReportedWithItsNumber) {
  start();
  connect({});
  restart();
  ASSERT_EQ(sent("ce_session_start"), 1);
  EXPECT_EQ(QJsonDocument::fromJson(server.requests[0].body)["properties"]["cp_session_count"], 2);
}

TEST_F(Shell, FilesThatWereNotUpdatedLeadToTheHelp) {
  start();
  stage->set("maker/site", "https://maker.example");
  make<LaunchReports>()->callErrorOnMovingIfNeeded({.allUpdated = false});
  wait(0.5);
  tap("OK");
  EXPECT_EQ(stage->desktop().opened, QList{QUrl("https://maker.example/quillora/help/?l=en")});
}

TEST(Multiples, SurviveWhatAServerMaySay) {
  EXPECT_FALSE(isMultiple(5, 0));
  EXPECT_TRUE(isMultiple(std::numeric_limits<qint64>::min(), -1));
}

TEST_F(Shell, ReviewsAreAskedForAtTheMultiples) {
  start();
  connect({.body = R"({"leaveReviewMultiple": 2, "ratingMultiple": 2})"});
  QStringList seen;
  for (int edit = 1; edit <= 5; ++edit) {
    visitGallery();
    leaveGallery();
    seen << (stage->find("Leave a review") ? "screen" : stage->find("Rate Quillora") ? "question" : "-");
    confirmTopOverlay();
    wait(1);
  }
  EXPECT_EQ(seen.join(' '), "- screen question - -");
  EXPECT_EQ(stage->desktop().opened.size(), 2);
  EXPECT_EQ(sent("leave_review_tapped"), 1);
  EXPECT_EQ(sent("not_showing_no_review_tapped"), 3);
  EXPECT_EQ(sent("ce_showing_rating_alert"), 2) << "the second one in this version isn't shown";
}

TEST_F(Shell, ThePromotionComesAtItsMultipleUntilItIsClosed) {
  start();
  connect({.body = R"({"quilloraAdMutiple": 2, "ratingMultiple": 0})"});
  AppData::setDidSeeOnboarding();
  showSplash();
  tap("continue");
  for (int visit = 1; visit <= 4; ++visit) {
    visitGallery();
    ASSERT_EQ(isScreenCovered(), visit == 2) << visit;
    if (visit == 2) {
      tap("Try Morvane Quillora");
      EXPECT_EQ(stage->desktop().opened, QList{QUrl("https://store.example/app/id8")});
      tap("Close");
    }
    leaveGallery();
  }
  EXPECT_EQ(sent("ce_morvane_quillora_popup_appeared"), 1);
  EXPECT_EQ(sent("ce_morvane_quillora_popup_disappeared"), 1);
}

TEST_F(Shell, ThePushTokenIsSentUntilTheServerSaysOk) {
  struct Platform : PushService {
    int asked = 0;
    void registerForRemoteNotifications(std::function<void(const QByteArray&)> didRegister) override {
      ++asked;
      didRegister("\x01\xAB");
    }
  };
  start();
  stage->set("push/server", server.address().toString());
  app().defaults.set("sessionCount", 3);
  const Platform& platform = replaceService<PushService, Platform>();
  screen().info();
  wait(1);
  ASSERT_EQ(server.requests.size(), 1) << "the panel makes the offer";
  for (const char* answer : {"OK", "ok\n", "ok", "never asked for"}) {
    server.on("/notifications/add_device.php", {.body = answer});
    delegate->push().registerForNotifications();
    stage->settle();
  }
  ASSERT_EQ(server.requests.size(), 4);
  EXPECT_EQ(server.requests[2].address.query(), "app=quillora&token=01ab&version=1.0.0");
  EXPECT_EQ(platform.asked, 1);
}

TEST_F(Shell, APushedMessageShowsItsTextAndOpensItsLinks) {
  QString html = HTMLWithTitle("<b>", "www.a.org www.a.org/x\"y s.to/1 a<b&c\r\n%2", {"s.to"});
  html.remove(QRegularExpression(" style=\"[^\"]*\""));
  EXPECT_TRUE(html.contains("&lt;b&gt;"));
  EXPECT_TRUE(
      html.contains("<a href=\"www.a.org\">www.a.org</a> <a href=\"www.a.org/x&quot;y\">www.a.org/x&quot;y</a> "
                    "<a href=\"s.to/1\">s.to/1</a> a&lt;b&amp;c<br/>%2"));
  start();
  delegate->applicationDidReceiveRemoteNotification({{"aps", QVariantMap{{"alert", 7}}}});
  EXPECT_FALSE(isScreenCovered());
  const QVariantMap alert{{"alert", QVariantMap{{"body", "www.example.org/birds"}}}};
  delegate->applicationDidReceiveRemoteNotification({{"aps", alert}});
  wait(1);
  const View& page = *viewWithKindOfClass<HtmlView>(stage->root());
  stage->tap(page.convertPointToView({page.width() / 2, page.height() * 0.65}, nullptr));
  wait(1);
  EXPECT_EQ(stage->desktop().opened, QList{QUrl("http://www.example.org/birds")});
  EXPECT_FALSE(isScreenCovered());
}

}  // namespace
