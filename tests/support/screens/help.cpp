// Help decks, the tour, and what promotes other applications.
#include "document/store/quillora_file_manager.h"
#include "extras/promotion/other_apps.h"
#include "extras/promotion/start_screens.h"
#include "screens/gallery/gallery_controller.h"
#include "screens/gallery/info/more_apps_folder.h"
#include "tests/support/loopback_server.h"
#include "tests/support/sample_catalogue.h"
#include "tests/support/screens.h"
#include "tests/support/screens/application.h"
#include "ui/common/geometry.h"
#include "ui/help/decks/help_movie_view.h"
#include "ui/help/decks/help_screen.h"
#include "ui/help/decks/help_view.h"
#include "ui/help/promotion/ad_view.h"

namespace {

DrawingPimmViewController& startWithCatalogue(Stage& stage) {
  stage.set("store/site", "https://store.example");
  DrawingPimmViewController& screen = startApplication(stage).viewController();
  installSampleCatalogue();
  return screen;
}

const Screens kScreens([] {
  addWord("deck", [](Stage& stage, const QString& type) {
    showHelpDeck(type);
    const auto* movie = viewWithKindOfClass<QuilloraHelpMovieView>(stage.root());
    if (movie && !awaitOutside([&] { return movie->ready(); })) return;  // its player has threads of its own
    stage.wait(1);
  });
  addWord("color", [](Stage& stage, const QString& name) {
    const QColor color('#' + name);
    DrawingPimmAppDelegate::sharedDelegate()->viewController().updateColorWithIndex(
        -1, {color.redF(), color.greenF(), color.blueF(), 1}, {}, nullptr);
    stage.wait(0.1);
  });
  addScreen("help-deck", [](Stage& stage) {
    startApplication(stage);
    showHelpDeck("help.layers");
  });
  addScreen("help-screen", [](Stage& stage) { launchHelpWithOffset(startApplication(stage).viewController().view()); });
  addScreen("coloring-book", [](Stage& stage) {
    app().defaults.set("QuilloraInfoEnableColoringBooks", true);
    DrawingPimmViewController& screen = startApplication(stage).viewController();
    const Ref<QuilloraFileManager> store = galleryHost()->fileManager();
    store->selectFolderAtIndex(store->getColoringBookIndex());
    screen.openGallery();
  });
  addScreen("promotion-deck",
            [](Stage& stage) { VeskAdView::showOnBoardingOnView(startWithCatalogue(stage).view(), "Basic"); });
  addScreen("rating-deck", [](Stage& stage) {
    VeskAdView::showOnBoardingOnView(
        stage.root(), "Rate", 0, {},
        {.image = imageNamed("quillora.folders.drawing.6.jpg"), .title = "Quillora", .hideFlag = true});
  });
  addScreen("other-apps", [](Stage& stage) {
    startWithCatalogue(stage);
    presentOnTop(make<AdOtherAppsViewController>(), Presentation::FullScreen, false);
  });
  addScreen("start-promotion", [](Stage& stage) {
    startWithCatalogue(stage);
    presentOnTop(make<AdStartViewController>(), Presentation::FullScreen, false);
  });
  addScreen("interstitial", [](Stage& stage) {
    startWithCatalogue(stage);
    if (const auto screen = make<AdInterstitialViewController>(); screen->setup())
      presentOnTop(screen, Presentation::FullScreen, false);
  });
  addScreen("more-apps", [](Stage& stage) {
    DrawingPimmViewController& screen = startWithCatalogue(stage);
    const Ref<QuilloraFileManager> store = galleryHost()->fileManager();
    store->setFolderRecord(FolderKind::MoreApps,
                           make<QuilloraMoreAppsFolder>(
                               QVariantMap{{"type", "moreApps"}, {"UUID", "more-apps"}, {"key", "QuilloraMoreApps"}}));
    screen.openGallery();
    stage.wait(1);
    stage.tap("Folders");
    stage.wait(1);
    stage.tap("Discover");
    for (const double fromMiddle : {418, 418, 0}) {
      stage.wait(1);
      stage.tap(stage.root().bounds().center() + QPointF(fromMiddle, -20));
    }
  });
});

}  // namespace
