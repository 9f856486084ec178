#include "sharing/community/screens/template_import.h"

#include "document/drawing/quillora_document.h"
#include "document/store/quillora_file_manager.h"
#include "kit/animate.h"
#include "kit/window/window.h"
#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/import/image_import.h"
#include "ui/canvas/import/import_host.h"

namespace {

// The community slides away like a blind, and the picture pales into its lines on the canvas.
void handOver(View& root, const Image& community, const CommunityTemplate& chosen) {
  auto blind = make<ImageView>(root.bounds());
  blind->setImage(community);
  auto picture = make<ImageView>(chosen.from);
  picture->setImage(chosen.image);
  picture->setContentMode(Fill::AspectFit);
  root.addSubview(blind);
  root.addSubview(picture);
  animate({.seconds = 0.5}, [&] { blind->setCenter(blind->center() - QPointF(0, root.height())); });
  animate(
      {.seconds = 0.5, .delay = 0.25},
      [&] {
        picture->setFrame(root.bounds());
        picture->setAlpha(0);
      },
      [blind, picture] {
        blind->removeFromSuperview();
        picture->removeFromSuperview();
      });
}

void layDown(const CommunityTemplate& chosen) {
  auto document = QuilloraDocument::currentDocument();
  document->addCommunityParent(chosen.image, chosen.post.id, chosen.post.text("user"));
  if (auto import = importHost()->openImageImportWithImageForModel(chosen.image)) import->ok();
  QuilloraEngineWrapper::sharedInstance().resetUndoStack();
}

}  // namespace

void launchImageImport(const CommunityTemplate& chosen, Ref<QuilloraFileManager> store,
                       std::function<void()> leaveGallery, std::function<void()> done) {
  const int community = store->currentFolderIndex();
  store->selectFolderAtIndex(store->getCommunityInspiredFolderIndex(true));
  store->newFile(true, [=](bool started) {
    done();
    if (!started) return store->selectFolderAtIndex(community);  // the store has said why
    View& root = keyWindow()->root();
    const Image before = app().device.isPhone() ? Image() : root.snapshotImage();
    leaveGallery();
    layDown(chosen);
    QuilloraCommunityFolder::getCommunityFolder().increaseDownloadCountForImageRecord(chosen.post.id);
    if (!before.isNull()) handOver(root, before, chosen);
  });
}
