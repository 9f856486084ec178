#pragma once
// Looks for drawings of the old format in all folders and turns them into packages, in the background.

#include <QSet>
#include <QVariantMap>

#include "document/folders/old_format.h"
#include "document/operation_queue.h"

class OldDrawingMigration : public Object {
 public:
  OldDrawingMigration(Ref<OperationQueue> operations, std::function<void(const QString& folder)> folderChanged)
      : operations_(std::move(operations)), folderChanged_(std::move(folderChanged)) {}

  void scan();                                      // each drawing is tried once in a run
  Signal<const std::vector<OldDrawing>&> leftOver;  // when all have been tried: those that couldn't be converted

  // At the start: thumbnails leave the folders for the caches, and pictures that were made for exports go.
  static void update();
  static void recreateDescriptionFilesIfNeededForDirectoryAtPath(const QString& folder);

 private:
  void convertNext();

  const Ref<OperationQueue> operations_;
  const std::function<void(const QString&)> folderChanged_;
  QSet<QString> tried_;
  std::deque<OldDrawing> waiting_;  // the first is being converted
  std::vector<OldDrawing> failed_;
};

// For reports: a directory as a map of its entries, each a map again or a file's extension.
QVariantMap tree(const QString& directory);
QVariantMap documentsTree();
