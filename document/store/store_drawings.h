#pragma once
// The drawings in the store's folders: their lists, their pictures, and what is done with them. They are addressed by
// their index in the open folder, oldest first. An index is good for the call that it is given to: between two turns of
// the loop a save, an import or another program may change the order. Whoever waits keeps a package path.

#include "document/cloud/cloud_transfer.h"
#include "document/store/store_folders.h"

class StoreDrawings {
 public:
  StoreDrawings(StoreOperations& operations, StoreFolders& folders) : operations_(operations), folders_(folders) {}

  // --- lists
  int numberOfDrawings() { return numberOfDrawingsInFolder(folders_.currentFolderIndex()); }
  int numberOfDrawingsInFolder(int folder);
  DrawingEntries folderDescriptor();  // paths are thumbnail files
  DrawingEntry fileDescriptorAtIndex(int index) { return folderDescriptor().value(index); }
  QString URLAtIndex(int index);       // the package
  QString fileNameAtIndex(int index);  // −1: what the next new drawing will be called
  QString imageNameAtIndex(int index);
  int numberOfLayersAtIndex(int index) { return numberOfLayersAtPath(URLAtIndex(index)); }
  static int numberOfLayersAtPath(const QString& package);
  static QVariantMap propertiesAtPath(const QString& package);
  QVariantMap filePropertiesAtIndex(int index) { return propertiesAtPath(URLAtIndex(index)); }
  bool isDrawingUbiquitous(int index);  // it hasn't arrived from the cloud yet

  // --- pictures. They are read at once, so they are null for a drawing in the cloud: that is for workers, by its path.
  int numberOfThumbnails();
  QImage thumbnailAtIndex(int index);
  QImage smallImageAtIndex(int) { return {}; }  // thumbnails are all there is
  QImage imageAtIndex(int index);
  QImage imageAtThumbnailIndex(int index);
  int convertThumbnailIndex(int index);
  QImage attachmentAtIndex(int index);  // flattened; −1: the canvas
  QImage attachmentAtIndexPath(int folder, int index);
  QImage orientedAttachmentAtIndex(int index);
  QImage attachmentAtIndexForLayer(int index, int layer);
  QImage madeWithDrawingPimmImage();  // the canvas, with a badge in its corner
  QImage attachmentForFacebook() { return madeWithDrawingPimmImage(); }
  QByteArray attachmentForEmail();
  void exportFromTarget(Done done = {});  // to the photo library, with the badge

  // --- changes. The user is told when one fails.
  void deleteAtIndex(int index) { deleteAtIndices({index}); }
  void deleteAtIndices(const std::vector<int>& indices) { deleteAtIndices(indices, folders_.currentFolderIndex()); }
  void deleteAtIndices(const std::vector<int>& indices, int folder, Done done = {});
  void emptyTrashFolder(Done done = {});
  void deleteFolderAtIndex(int index, Done done = {});  // its drawings go to the Trash
  void copyAtIndex(int index) { copyElementAtIndex(index, index + 1); }
  void copyElementAtIndex(int index, int toIndex, Done done = {});
  void rotateElementAtIndex(int index, Orientation orientation);
  void moveDrawingAtIndex(int index, int folder) { moveDrawingsAtIndices({index}, folder); }
  void moveDrawingsAtIndices(const std::vector<int>& indices, int folder);
  void moveElementAtIndex(int, int) {}  // a folder's order is its sort order
  // One package, on any drive. A move replaces nothing; a deletion is for good.
  using PathDone = std::function<void(std::optional<Error>)>;
  void movePath(const QString& from, const QString& to, PathDone done);
  void deletePath(const QString& package, PathDone done);

  // For the canvas, which always has a drawing: a new one starts when the one that has gone is still there.
  void startNewInsteadOf(const Ref<QuilloraDocument>& gone);
  static QSizeF newDrawingSize(bool keepCanvasSize);

 private:
  QStringList packagePaths(const std::vector<int>& indices, int folder);
  void deletePackages(const QStringList& packages, bool toTrash, Done done);
  void transferPackages(const QStringList& packages, const QString& target, bool keepOriginals, Done then);
  void transferNext(QList<CloudTransfer> left, const Ref<QuilloraDocument>& open, QList<Transferred> done,
                    std::function<void(const QList<Transferred>&)> then);

  StoreOperations& operations_;
  StoreFolders& folders_;
};
