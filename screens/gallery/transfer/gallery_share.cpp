#include "screens/gallery/transfer/gallery_share.h"

#include "document/store/quillora_file_manager.h"
#include "screens/gallery/drawings/sheet_entries.h"
#include "services/app.h"
#include "sharing/dialogs/classic_sharing.h"
#include "ui/common/play_audio.h"

namespace {

// Then the canvas is shared: what couldn't be saved, on a full disk, may have no other way out.
bool isUnsaved(const QString& package) {
  const auto open = QuilloraDocument::currentDocument();
  return open && open->fileURL() == package && open->hasChanges();
}

// Oldest first. Their files are numbered by their places in the folder.
std::vector<Share::Drawing> drawingsOf(QuilloraFileManager& store, int folder) {
  std::vector<Share::Drawing> drawings;
  for (const DrawingEntry& entry : store.folderDrawings(folder)) {
    const QString package = store.folderPath(folder) + '/' + entry.path;
    drawings.push_back({QString("Quillora %1").arg(drawings.size()), package, isUnsaved(package)});
  }
  return drawings;
}

void show(const Share& share, ShareDone done) {
  showShareSheet(share, [done](const QString&, bool completed) {
    if (done) done(completed);
  });
}

void withShareOf(const Ref<QuilloraFileManager>& store, const QString& package, ShareDone done,
                 std::function<void(const Share&, ShareDone)> present) {
  if (package.isEmpty()) return present(Share::ofCanvas(), done);
  store->whenReady([=] {  // what was drawn last may still be on its way into its package
    if (!Share::isPossible(package)) {
      tellError(tr("Error"), tr("Unable to create image data. Please try later."));
      return done ? done(false) : void();
    }
    Share share = isUnsaved(package) ? Share::ofCanvas() : Share::ofPackage(package);
    share.deleteImage = [=] {
      playAudio("Paper.trash.s", "aif");
      store->deleteAtIndices(drawingIndexes(*store, {package}));
    };
    present(share, done);
  });
}

}  // namespace

void showActivityView(const Ref<QuilloraFileManager>& store, const QString& package, ShareDone done) {
  withShareOf(store, package, done, show);
}

void shareAsPreferred(const Ref<QuilloraFileManager>& store, const QString& package, ShareDone done) {
  withShareOf(store, package, done, prefersClassicSharing() ? showSharingDialog : show);
}

void withPictureAndShareOf(const Ref<QuilloraFileManager>& store, const QString& package,
                           std::function<void(const Share&, const QImage&)> use) {
  withShareOf(store, package, {}, [use](const Share& share, ShareDone) {
    withFlatPicture(share, [use, share](const QImage& picture) {
      if (!picture.isNull()) use(share, picture);
    });
  });
}

void shareElements(const Ref<QuilloraFileManager>& store, const QStringList& packages, ShareDone done) {
  store->whenReady([=] {
    const auto all = drawingsOf(*store, store->currentFolderIndex());
    std::vector<Share::Drawing> drawings;
    for (const QString& package : packages)
      if (const auto found = std::ranges::find(all, package, &Share::Drawing::package); found != all.end())
        drawings.push_back(*found);
    if (drawings.empty()) return done(false);
    const QString title = drawings.size() == 1 ? tr("1 drawing") : tr("%1 drawings").arg(drawings.size());
    show(Share::ofSeveral(Share::Kind::Selection, title, drawings), done);
  });
}

void shareFolderWithIndex(const Ref<QuilloraFileManager>& store, int folder, ShareDone done) {
  store->whenReady([=] {
    const auto drawings = drawingsOf(*store, folder);
    if (folder >= 0 && !drawings.empty())
      return show(Share::ofSeveral(Share::Kind::Folder, store->folderTitleAtIndex(folder), drawings), done);
    tellError(tr("Share as PDF"),
              folder < 0 ? tr("You can't share the trash folder !") : tr("You can't share an empty folder !"));
    done(false);
  });
}
