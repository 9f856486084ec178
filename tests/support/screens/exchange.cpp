#include "document/store/quillora_file_manager.h"
#include "screens/gallery/transfer/gallery_share.h"
#include "screens/gallery/transfer/thumbnail_repair.h"
#include "sharing/sheet/waiting.h"
#include "tests/support/sample_drawings.h"
#include "tests/support/screens.h"
#include "tests/support/screens/application.h"

namespace {

DrawingPimmViewController& startWithSample(Stage& stage) {
  addSampleFolder("Garden studies", "pattern__2", 3);
  DrawingPimmViewController& screen = startApplication(stage).viewController();
  screen.fileManager()->loadAtPath({}, 2);
  stage.wait(1);
  return screen;
}

}  // namespace

const Screens kExchangeScreens([] {
  addWord("open", [](Stage& stage, const QString& file) {
    constexpr int kMostSeconds = 60;  // something may cover the screen for good
    const auto delegate = DrawingPimmAppDelegate::sharedDelegate();
    if (!delegate) return;
    delegate->applicationOpenFiles({file});
    for (int second = 0; second < kMostSeconds && delegate->isOpeningFiles(); ++second) stage.wait(1);
    stage.wait(1);
  });
  addScreen("share", [](Stage& stage) { startWithSample(stage).share(); });
  addScreen("share-folder", [](Stage& stage) { shareFolderWithIndex(startWithSample(stage).fileManager(), 0, {}); });
  addScreen("share-waiting", [](Stage& stage) {
    startWithSample(stage);
    const Waiting waiting;
  });
  addScreen("repair", [](Stage& stage) {
    const auto repair = make<ThumbnailRepair>([](const QVariantMap&) {});
    repair->addThumbnails({{stage.app().files.documents, 1}});
    repair->checkThumbnails([] {});
  });
});
