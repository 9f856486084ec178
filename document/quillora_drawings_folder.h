#pragma once
// A folder of drawings: one directory of packages, with its order and its cover.

#include <QColor>
#include <functional>
#include <map>

#include "document/directory_watcher.h"
#include "document/quillora_folder.h"

class QuilloraDrawingsFolder : public QuilloraFolder, public DirectoryWatcherDelegate {
 public:
  // "key" is the directory.
  QuilloraDrawingsFolder(CommonFileManager* fileManager, const QVariantMap& dictionary);

  QString folderPath() const { return folderPath_; }
  void setFolderPath(const QString& path);
  QString folderTitle() const;
  QString folderPrefix() const;  // the owner
  bool isFolderProprietary() const;
  bool isHidden() const;

  // Oldest first. Read anew after a change in the directory; packages that didn't change aren't read again.
  DrawingEntries getFolderDescriptor();
  void forceRefresh();
  void refreshContentWithCompletion(const std::function<void(bool)>& done);
  void setPredicate(std::function<bool(const DrawingEntry&)> predicate);
  int getIndexOfFile(const QString& path);  // −1: not in this folder
  bool isFileInFolder(const QString& path) const;

  int sortingValue() const { return sortingValue_; }  // 0 creation date, 1 modification date
  void setSortingValue(int value);

  // Cover.
  int folderModel();
  void setFolderModel(int model);
  void setFolderVisualImage(const QImage& image, const QString& coverName);  // "color__3"
  void saveCurrentDeviceUID();
  int backgroundColorIndex();
  int backgroundPatternIndex();
  int backgroundDrawingIndex();
  int backgroundUserDrawingIndex();
  QColor backgroundColor();
  QImage folderBackgroundImageShouldTile(bool* tile = nullptr);

  void directoryDidChange(DirectoryWatcher* watcher) override;

 private:
  QString folderPath_;
  int sortingValue_ = 0;
};
