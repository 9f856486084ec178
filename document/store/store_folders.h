#pragma once
// The store's folders: which there are, which one is open, what each is called, and whether it lies in the cloud. They
// are addressed by index, −1 is the Trash. An index is good for the call that it is given to: between two turns of the
// loop another program may change the order. Whoever waits keeps a path.

#include <map>

#include "document/drawing/coloring_book.h"
#include "document/folders/folder_kind.h"
#include "document/store/folder_list.h"
#include "document/store/store_operations.h"

class StoreFolders {
 public:
  // Brings what lies in the documents folder into its present form, and opens the newest folder.
  explicit StoreFolders(StoreOperations& operations);

  static QString documentsPath();

  // Folders appeared, went or were renamed, here or by another program: build the folder stack anew.
  Signal<> foldersChanged;

  int numberOfFolders();
  int numberOfUserFolders() const { return folders_.userCount(); }
  int currentFolderIndex() const { return currentFolderIndex_; }
  void selectFolderAtIndex(int index);
  Signal<> folderSelected;  // one that the next launch opens again
  void refreshFolderContentWithCompletion(Done done);
  void refreshCurrentFolderWithCompletion(Done done) { refreshFolderContentWithCompletion(std::move(done)); }

  // --- what a folder is
  FolderKind folderKind(int index);
  FolderKind currentFolderKind() { return folderKind(currentFolderIndex_); }
  QString folderType(int index) { return typeName(folderKind(index)); }
  QString folderSubType(int index);                 // the colouring books have their keys
  std::optional<int> indexOfKind(FolderKind kind);  // the first folder of that kind
  bool isColoringBook(int index) { return folderKind(index) == FolderKind::ColoringBook; }
  bool isCommunityFolder(int index) { return folderKind(index) == FolderKind::Community; }
  bool isTutorialFolder(int index) { return folderKind(index) == FolderKind::Tutorial; }
  bool isFolderEditable(int index) { return isDirectory(folderKind(index)); }
  bool isCommunicationFolder(int index) { return holdsCards(folderKind(index)); }
  bool isInspiredFolder(int index) const { return index >= 0 && index == folders_.communityInspiredFolderIndex(); }
  bool isActivitiesFolder(int index) const { return index >= 0 && index == folders_.activitiesFolderIndex(); }
  bool isLastDrawingsFolder(int index) const { return index >= 0 && index == folders_.userCount() - 1; }
  bool isFolderAtIndexDrawingsFolder(int index) const { return index >= 0 && index < folders_.count(); }

  // --- what it is called, and who sees it
  QString folderTitleAtIndex(int index);
  QString folderOwnerAtIndex(int index);
  bool isFolderHiddenAtIndex(int index);
  bool isFolderProprietaryAtIndex(int index);
  // A title is checked here, for every screen: folderTitleProblem() in folder_names.h says beforehand what is wrong.
  bool setFolderTitle(const QString& title, int index);
  void setFolderHidden(bool hidden, int index);
  QString currentFolderTitle() { return folderTitleAtIndex(currentFolderIndex_); }
  QString currentFolderOwner() { return folderOwnerAtIndex(currentFolderIndex_); }
  bool isCurrentFolderHidden() { return isFolderHiddenAtIndex(currentFolderIndex_); }
  bool isCurrentFolderProprietary() { return isFolderProprietaryAtIndex(currentFolderIndex_); }
  bool setCurrentFolderTitle(const QString& title) { return setFolderTitle(title, currentFolderIndex_); }
  void setCurrentFolderHidden(bool hidden) { setFolderHidden(hidden, currentFolderIndex_); }

  // --- the directories
  QString folderName(int index) const;
  QString folderPath(int index) const;  // empty for a folder that is no directory
  DrawingEntries folderDrawings(int index);
  Ref<QuilloraDrawingsFolder> drawingsFolderAtIndex(int index) { return folders_.folderAt(folderPath(index)); }
  QString currentFolderName() const { return folderName(currentFolderIndex_); }
  QString currentFolderPath() const { return folderPath(currentFolderIndex_); }
  DrawingEntries currentFolderDrawings() { return folderDrawings(currentFolderIndex_); }
  Ref<QuilloraDrawingsFolder> currentDrawingsFolder() { return drawingsFolderAtIndex(currentFolderIndex_); }
  int getFolderSortingValue(int index);  // 0 by creation date, 1 by modification date, 2 no folder of drawings
  bool setFolderSortingValue(int index, int value);

  // --- the special ones
  bool checkForCommunityInspiredFolder() const { return folders_.communityInspiredFolderIndex() >= 0; }
  int getCommunityInspiredFolderIndex(bool openFolder) const;
  // Both make the folder when it is missing.
  bool checkForActivitiesFolder() { return getActivitiesFolderIndex() >= 0; }
  int getActivitiesFolderIndex();
  void createActivitiesFolderIfNeeded();
  int getColoringBookIndex() const { return folders_.count() + records_.contains(FolderKind::Community); }
  ColoringBook coloringBook(int index) const;
  void coloringBooksDidChange(FolderKind openBefore);  // they came or went, and the folders after them moved
  // The community and the information folders are made by the libraries that draw them. None: it isn't shown.
  void setFolderRecord(FolderKind kind, Ref<QuilloraFolder> record);
  Ref<QuilloraFolder> folderRecord(FolderKind kind) const;
  Ref<QuilloraFolder> folderAtIndex(int index) { return folderRecord(folderKind(index)); }

  // --- the cloud: see document/cloud
  using CloudProgress = std::function<void(bool done, std::optional<Error> error, float progress)>;
  static QString ubiquitousDocumentsPath();  // empty: signed out
  QString documentsPathForFolder(int folder) const;
  bool isICloudSyncOn() const;
  bool isFolderUbiquitous(int folder) const;
  bool hasFolderConflicts(int folder) const;
  bool setFolderUbiquitous(int folder, bool ubiquitous, CloudProgress progress = {});

  // --- for the other parts of the store
  bool reload();  // reads the disk again. True when the open folder is gone; then folder 0 is open
  void folderChanged(const QString& path);
  Ref<QuilloraDrawingsFolder> folderAt(const QString& path) { return folders_.folderAt(path); }
  int indexOfFolder(const QString& path) const { return folders_.indexOf(path); }  // −1: it isn't listed
  QStringList allFolders() const;    // the Trash, too: a drawing's number is used once in all of them
  QString newDrawingFolder() const;  // the open folder, if drawings can be made there

 private:
  QList<FolderKind> kindsAfterDirectories() const;
  void setCurrentFolderIndex(int index);

  StoreOperations& operations_;
  FolderList folders_;
  std::map<FolderKind, Ref<QuilloraFolder>> records_;
  int currentFolderIndex_ = 0;
};
