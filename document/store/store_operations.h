#pragma once
// What the parts of the store share: the line in which file operations wait for each other, so that one runs at a time
// and nobody waits on the main thread, and the drawing on the canvas, which many of them save first.

#include "document/drawing/open_drawing.h"

class CloudFolders;

class StoreOperations {
 public:
  StoreOperations(Object* store, OpenDrawing::Folders folders);

  // Not busy: no save, copy or move is running. Operations asked for meanwhile run in turn, none is dropped.
  bool isReady() const { return queue->isIdle(); }
  void whenReady(std::function<void()> call);

  void take(const OperationQueue::Operation& operation);  // in its turn; the store lives until it has ended
  // File work in a folder: at once on this device, on the drive's worker in the cloud.
  void inFolder(const QString& folder, std::function<bool()> job, Done then);

  Object* const store;  // whose parts these are
  const Ref<OperationQueue> queue = make<OperationQueue>();
  const Ref<OpenDrawing> drawing;  // on the canvas
  Ref<CloudFolders> cloud;         // none while the store is being made
};

inline void refuse(const Done& done) {
  if (done) done(false);
}
