#include "screens/drawing/saving/share_drawing.h"

#include "document/drawing/quillora_document.h"
#include "document/store/quillora_file_manager.h"
#include "sharing/dialogs/classic_sharing.h"
#include "sharing/sheet/share_sheet.h"

namespace {

// It is saved first, so that the Trash gets all of it. The store starts a new drawing in its place.
void deleteOpenDrawing(const Ref<QuilloraFileManager>& store) {
  store->saveWithSynchronization(false, [store](bool saved) {
    if (saved) store->deleteAtIndex(store->currentDrawingIndex());
  });
}

}  // namespace

void shareOpenDrawing(const Ref<QuilloraFileManager>& store, QRectF sourceFrame) {
  Share share = Share::ofCanvas();
  share.sourceFrame = sourceFrame;
  const auto document = QuilloraDocument::currentDocument();
  if (document && !document->coloringPage) share.deleteImage = [store] { deleteOpenDrawing(store); };
  if (prefersClassicSharing())
    showSharingDialog(share);
  else
    showShareSheet(share);
}
