#pragma once
// The drawing store as every screen knows it. Folders are addressed by index, −1 is the Trash; drawings by their
// index in the open folder, oldest first. An index is good for the call that it is given to: between two turns of
// the loop a save, an import or another program may change the order. Whoever waits keeps a package path.

#include <QBrush>
#include <QImage>
#include <QString>
#include <functional>
#include <optional>
#include <vector>

#include "document/folders/cover_file.h"
#include "document/folders/drawing_entry.h"
#include "document/folders/folder_kind.h"
#include "services/base.h"

class View;

using Done = std::function<void(bool)>;

inline const char* const kCommonFileManagerRefreshNotification = "kCommonFileManagerRefreshNotification";
inline const char* const kFolderVisualDidChangeNotification = "QuilloraDrawingsFolderVisualDidChangeNotification";

// What a folder's cover shows; the gallery makes the view.
struct FolderCover {
  enum Kind {
    None,
    Drawings,    // `background` (tiled or filling), the model's picture over it, title and owner
    Picture,     // the bundle picture `picture` alone: Trash, colouring books
    Inspired,    // "Groupe -1"
    Activities,  // "Activities Cover"
    Information  // `view`, which the folder's record has made
  } kind = None;
  QString picture;
  Ref<View> view;     // of 800 x 600 points
  QImage background;  // null: the first pattern stands in until the cover arrives
  bool tile = true;
  QString owner, title;
  int model = 1;
  enum class Cloud { Off, NotInCloud, InCloud, Shared } cloud = Cloud::Off;  // shared: own, and seen by the others
  bool own = true;                                                           // this device made the folder
};

// By itself it is a store without folders, which refuses all work.
class CommonFileManager : public Object {
 public:
  static Ref<CommonFileManager> fileManager() { return {}; }

  // Not busy: no save, copy or move is running. Operations asked for meanwhile run in turn, none is dropped.
  virtual bool isReady() const { return false; }
  virtual bool isThumbReady() const { return false; }
  virtual void whenReady(std::function<void()> call) { call(); }
  virtual int currentFolderIndex() const { return 0; }
  virtual bool willUpdate() const { return false; }
  virtual void update() {}

  // --- the drawing on the canvas
  // Without a path the index decides. A changed drawing is saved first; if that fails, or the new one can't be read,
  // the user was told and `done` gets false. After an unreadable one nothing is open: a new drawing starts by itself.
  virtual void loadAtPath(const QString& path, int defaultIndex, Done done = {}) { refuse(done); }
  virtual void newFile(bool keepCanvasSize = false, Done done = {}) { refuse(done); }
  virtual void saveWithSynchronization(bool backup, Done done = {}) { refuse(done); }
  virtual void save() {}  // 0.1 s later
  virtual int currentDrawingIndex() const { return -1; }

  // --- drawings of the open folder
  virtual int numberOfDrawings() { return 0; }
  virtual int numberOfDrawingsInFolder(int folder) { return 0; }
  virtual DrawingEntries folderDescriptor() { return {}; }  // paths are thumbnail files
  virtual DrawingEntry fileDescriptorAtIndex(int index) { return {}; }
  virtual QString fileNameAtIndex(int index) { return {}; }  // −1: what the next new drawing will be called
  virtual QString URLAtIndex(int index) { return {}; }       // the package
  virtual QString imageNameAtIndex(int index) { return {}; }
  virtual int numberOfLayersAtIndex(int index) { return 0; }
  virtual int numberOfThumbnails() { return 0; }
  virtual QImage thumbnailAtIndex(int index) { return {}; }
  virtual QImage smallImageAtIndex(int index) { return {}; }
  virtual QImage imageAtIndex(int index) { return {}; }
  virtual QImage imageAtThumbnailIndex(int index) { return {}; }
  virtual int convertThumbnailIndex(int index) { return 0; }
  virtual QImage attachmentAtIndex(int index) { return {}; }  // flattened; −1: the canvas
  virtual QImage orientedAttachmentAtIndex(int index) { return {}; }
  virtual QImage attachmentAtIndexForLayer(int index, int layer) { return {}; }
  virtual QImage attachmentForFacebook() { return {}; }
  virtual QByteArray attachmentForEmail() { return {}; }

  virtual void deleteAtIndex(int index) {}
  virtual void deleteAtIndices(const std::vector<int>& indices) {}
  virtual void copyAtIndex(int index) {}
  virtual void copyElementAtIndex(int index, int toIndex, Done done = {}) { refuse(done); }
  virtual void moveElementAtIndex(int index, int toIndex) {}
  virtual void rotateElementAtIndex(int index, Orientation orientation) {}
  virtual void moveDrawingAtIndex(int index, int folder) {}
  virtual void moveDrawingsAtIndices(const std::vector<int>& indices, int folder) {}

  virtual void showAlertView() {}
  virtual void hideAlertView() {}
  virtual void exportToDocuments() {}
  virtual void exportFromTarget(Done done = {}) { refuse(done); }  // to the photo library, with the badge

  // --- folders
  virtual int numberOfFolders() { return 0; }
  virtual int numberOfUserFolders() { return 0; }
  virtual void selectFolderAtIndex(int index) {}
  virtual bool refreshFolders() { return false; }  // true: the open folder is gone, folder 0 is open
  virtual void refreshFolderContentWithCompletion(Done done) { refuse(done); }
  virtual void refreshCurrentFolderWithCompletion(Done done) { refuse(done); }

  virtual FolderKind folderKind(int index) { return FolderKind::None; }
  QString folderType(int index) { return typeName(folderKind(index)); }
  virtual QString folderSubType(int index) { return subTypeName(folderKind(index)); }
  virtual FolderCover visualForFolderAtIndex(int index) { return {}; }
  virtual QImage folderBackgroundImageAtIndex(int index, bool* shouldTile = nullptr) { return {}; }

  // A title is checked here, for every screen: folderTitleProblem() in folder_names.h says beforehand what is wrong.
  virtual bool createFolderWithTitleBackgroundColorIndex(const QString& title, int model, int color) { return false; }
  virtual bool createFolderWithTitleBackgroundColor(const QString& title, int model, QColor color) { return false; }
  virtual bool createFolderWithTitleBackgroundPatternIndex(const QString& title, int model, int pattern) {
    return false;
  }
  virtual void emptyTrashFolder(Done done = {}) { refuse(done); }
  virtual void deleteFolderAtIndex(int index, Done done = {}) { refuse(done); }

  virtual QString folderTitleAtIndex(int index) { return {}; }
  virtual QString folderOwnerAtIndex(int index) { return {}; }
  virtual int folderModelAtIndex(int index) { return 0; }
  virtual QBrush folderBackgroundColorAtIndex(int index) { return {}; }  // a pattern, unless it is one colour
  virtual bool isFolderHiddenAtIndex(int index) { return false; }
  virtual bool isFolderProprietaryAtIndex(int index) { return false; }
  virtual bool setFolderTitle(const QString& title, int index) { return false; }
  virtual void setFolderHidden(bool hidden, int index) {}
  virtual void setFolderBackgroundColor(QColor color, int index) {}

  // --- the open folder's cover
  virtual int currentFolderBackgroundColorIndex() { return 0; }
  virtual int currentFolderBackgroundPatternIndex() { return 0; }
  virtual int currentFolderBackgroundDrawingIndex() { return 0; }
  virtual int currentFolderBackgroundUserDrawingIndex() { return 0; }  // from 1
  virtual void setCurrentFolderModel(int model) {}
  virtual void setCurrentFolderBackgroundColorIndex(int index) {}
  virtual void setCurrentFolderBackgroundPatternIndex(int index) {}
  virtual void setCurrentFolderBackgroundDrawingIndex(int index) {}
  virtual void setCurrentFolderBackgroundUserDrawingIndex(int index) {}  // from 1

  // --- the same for the open folder
  FolderKind currentFolderKind() { return folderKind(currentFolderIndex()); }
  FolderCover currentFolderVisual() { return visualForFolderAtIndex(currentFolderIndex()); }
  QImage currentFolderBackgroundImage() { return folderBackgroundImageAtIndex(currentFolderIndex()); }
  QString currentFolderTitle() { return folderTitleAtIndex(currentFolderIndex()); }
  QString currentFolderOwner() { return folderOwnerAtIndex(currentFolderIndex()); }
  int currentFolderModel() { return folderModelAtIndex(currentFolderIndex()); }
  QBrush currentFolderBackgroundColor() { return folderBackgroundColorAtIndex(currentFolderIndex()); }
  bool isCurrentFolderHidden() { return isFolderHiddenAtIndex(currentFolderIndex()); }
  bool isCurrentFolderProprietary() { return isFolderProprietaryAtIndex(currentFolderIndex()); }
  bool setCurrentFolderTitle(const QString& title) { return setFolderTitle(title, currentFolderIndex()); }
  void setCurrentFolderHidden(bool hidden) { setFolderHidden(hidden, currentFolderIndex()); }
  void setCurrentFolderBackgroundColor(QColor color) { setFolderBackgroundColor(color, currentFolderIndex()); }

 protected:
  static void refuse(const Done& done) {
    if (done) done(false);
  }
};
