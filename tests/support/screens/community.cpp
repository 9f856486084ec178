#include "app/delegate.h"
#include "extras/contest/contest_screen.h"
#include "kit/controller.h"
#include "screens/gallery/phone/phone_layout.h"
#include "sharing/community/activities/activity_store.h"
#include "sharing/community/screens/badges.h"
#include "sharing/community/screens/community_posting.h"
#include "sharing/community/screens/community_screen.h"
#include "sharing/community/screens/report_card.h"
#include "tests/support/loopback_server.h"
#include "tests/support/sample_drawings.h"
#include "tests/support/sample_posts.h"
#include "tests/support/screens.h"
#include "tests/support/screens/application.h"

namespace {

QuilloraCommunityFolder& folder() { return QuilloraCommunityFolder::getCommunityFolder(); }

// Over the drawing screen, so that a template arrives on its canvas.
void showCommunity(Stage& stage) {
  DrawingPimmViewController& drawing = startApplication(stage).viewController();
  auto shown = std::make_shared<Weak<View>>();
  auto leave = [shown] { (*shown)->removeFromSuperview(); };
  auto screen = make<CommunityScreen>(
      CommunityScreen::Gallery{.store = drawing.fileManager(), .closeFolder = leave, .leave = leave});
  *shown = screen;
  stage.root().addSubview(screen);
  screen->openCommunityFolder();
  stage.wait(0.5);
}

void openFirstDrawing(Stage& stage) {
  stage.tap(stage.app().device.isPhone() ? QPointF(100, 200) : QPointF(200, 300));
  stage.wait(1);
}

// The gallery's stack of covers, at the one of this kind.
void showCover(Stage& stage, FolderKind kind) {
  DrawingPimmViewController& screen = startApplication(stage).viewController();
  screen.openGallery();
  stage.wait(1);
  screen.fileManagerViewController().closeCurrentFolder();
  stage.wait(1);
  for (int i = screen.fileManager()->currentFolderIndex(); i < screen.fileManager()->indexOfKind(kind); ++i) {
    if (app().device.isPhone())
      stage.window().wheel({stage.root().center(), {0, PhoneGalleryLayout(app().device).folderHeight()}});
    else
      stage.drag({{760, 384}, {260, 384}}, 1);
    stage.wait(1);
  }
}

void showContest(Stage& stage) {
  auto& server = stage.app().shared<LoopbackServer>();
  QByteArray list;
  for (int i = 0; i < 4; ++i) {
    const QString path = QString("/%1.jpg").arg(i);
    server.on(path, {.body = community::jpegOf(samplePainting(2 + i), 80)});
    list += QString(R"(<image id="%1" contentURL="%2"/>)").arg(i).arg(server.address(path).toString()).toUtf8();
  }
  server.on("*", {.body = "<result>" + list + "</result>"});
  stage.set("contest/server", server.address().toString());
  using Screen = DrawingPimmContestSiteViewController;
  presentOnTop(make<Screen>(Screen::SiteDelegate{.contestSiteWillLoadImage = [](const QImage&) {}}),
               stage.app().device.isPhone() ? Presentation::FullScreen : Presentation::FormSheet, false);
  stage.wait(0.5);
  stage.root().layoutIfNeeded();  // its rows ask for their pictures
  stage.wait(0.5);
}

void showPresetSync(Stage& stage) {
  startApplication(stage);
  for (QString category : {"Charcoal", "Inks", "Wet paint"}) {
    Record preset = Record::create("Preset");
    preset.set("Path", '/' + category + "/notes.txt");
    preset.setAsset("File", "On trial");
    RecordDatabase::shared().save(nullptr, preset);
  }
  DrawingPimmAppDelegate::updateCloudKit();
  for (const char* button : {"OK", "Refresh"}) {
    stage.wait(0.5);
    stage.tap(button);
  }
  stage.wait(1);
}

const Screens kScreens([] {
  addScreen("community", [](Stage& stage) {
    addSamplePosts(14);
    showCommunity(stage);
  });
  addScreen("community-empty", showCommunity);
  addScreen("community-cover", [](Stage& stage) {
    addSamplePosts(14);
    showCover(stage, FolderKind::Community);
  });
  addScreen("community-in-gallery", [](Stage& stage) {
    addSamplePosts(14);
    showCover(stage, FolderKind::Community);
    stage.tap(stage.root().center());
    stage.wait(1.5);
  });
  addScreen("community-member", [](Stage& stage) {
    addSamplePosts(14);
    showCommunity(stage);
    openFirstDrawing(stage);
    stage.drag({stage.root().center() + QPointF(60, 0), stage.root().center() - QPointF(60, 0)});
    stage.wait(1.5);
  });
  addScreen("community-drawing", [](Stage& stage) {
    addSamplePosts(1);
    showCommunity(stage);
    openFirstDrawing(stage);
  });
  addScreen("community-post", [](Stage& stage) {
    startApplication(stage);
    stage.app().defaults.set("QuilloraContestAuthor", "Sketch club");
    CommunityPosting::shared().shareOnQuillorad(samplePainting(0), {});
    stage.wait(0.5);
  });
  addScreen("community-report", [](Stage& stage) {
    const QStringList posts = addSamplePosts(14);
    showCommunity(stage);
    QuilloraCommunityReportViewController::CallWithImageName(posts.first(), nullptr);
    stage.wait(0.5);
  });
  addScreen("badge", [](Stage& stage) {
    addSamplePosts(20);
    showCommunity(stage);
    folder().requestUserRecordUpdate("club");
    stage.settle();
    QuilloraCommunityBadgePopup::callPopupOnView(stage.root(), BadgeKind::Posts, BadgeMode::Current, "club");
    stage.wait(1);
  });
  addScreen("moderation", [](Stage& stage) {
    const QStringList posts = addSamplePosts(3);
    folder().setModerator(true);
    folder().reportRecordWithName(posts.first(), "This is not their own drawing");
    showCommunity(stage);
    if (!stage.app().device.isPhone()) stage.tap("Reported");
    stage.wait(0.5);
  });
  addScreen("activities", [](Stage& stage) {
    QuilloraCKActivity::sharedInstance().idle = false;
    showCover(stage, FolderKind::Activities);
  });
  addScreen("inspired", [](Stage& stage) {
    const QString inspired = app().files.documents + "/communityInspired";
    QDir().mkpath(inspired);
    if (writePackage(inspired + "/Quillora 1.qlk", sampleDrawing(samplePainting(0), {512, 384}), Place::MustBeFree))
      qFatal("A sample drawing could not be written");
    showCover(stage, FolderKind::Inspired);
  });
  addScreen("contest", showContest);
  addScreen("preset-sync", showPresetSync);
});

}  // namespace
