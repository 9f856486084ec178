#include "document/store/store_operations.h"

#include "document/cloud/cloud_drive.h"
#include "services/app.h"

StoreOperations::StoreOperations(Object* store, OpenDrawing::Folders folders)
    : store(store), drawing(make<OpenDrawing>(queue, std::move(folders))) {}

void StoreOperations::whenReady(std::function<void()> call) {
  queue->take([call](std::function<void()> ended) {
    ended();
    call();
  });
}

void StoreOperations::take(const OperationQueue::Operation& operation) {
  queue->take([this, operation](std::function<void()> ended) {
    operation([self = Weak<Object>(store).lock(), ended] { ended(); });
  });
}

void StoreOperations::inFolder(const QString& folder, std::function<bool()> job, Done then) {
  if (!cloudDrive().contains(folder)) return then(job());
  const int task = app().beginBackgroundTask();
  cloudDrive().change(std::move(job), [self = Weak<Object>(store).lock(), task, then](bool worked) {
    app().endBackgroundTask(task);
    then(worked);
  });
}
