#include "document/store/quillora_file_manager.h"
#include "extras/panels/share_dialog.h"
#include "screens/gallery/gallery_screen.h"
#include "sharing/dialogs/posted_badge.h"
#include "sharing/upload/sharers.h"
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

void showEnvelope(Stage& stage) {
  DrawingPimmViewController& screen = startWithSample(stage);
  screen.openGallery();
  stage.wait(1);
  if (auto* tablet = dynamic_cast<QuilloraFileManagerViewController*>(&screen.fileManagerViewController()))
    tablet->shareDrawing(1);
}

void showShareDialog(Stage& stage) {
  startWithSample(stage);
  const auto card = make<QuilloraShareDialogViewController>(tr("Share"), QString(), DialogStyle::Light);
  card->addImage(QImage(stage.app().bundle.path("quillora.folders.drawing.1.jpg")));
  card->addTextFieldWithText({}, tr("Caption (Optional)"), {}, 1);
  card->addSwitchButtonWithImage(imageNamed("Layers"), tr("Photos with layers"), 2, true);
  card->displayAnimatedAboveView(stage.root());
}

}  // namespace

const Screens kSharingScreens([] {
  addScreen("sharing-dialog", [](Stage& stage) {
    DrawingPimmViewController& screen = startWithSample(stage);
    stage.app().defaults.set("QuilloraInfoLegacyShare", 1);
    screen.share();
  });
  addScreen("share-dialog", showShareDialog);
  addScreen("envelope", showEnvelope);
  addScreen("sign-in", [](Stage& stage) {
    startWithSample(stage);
    presentOnTop(make<QuilloraSharingAuthViewController>("Tumblr", QUrl(), &sharers().tumblr), Presentation::FormSheet,
                 false);
  });
  addScreen("posted", [](Stage& stage) {
    startWithSample(stage);
    warnUserAboutSharingWithType(QuilloraSharingPostedType::Tumblr);
  });
});
