#pragma once
// A folder of drawings: one directory of packages, with its order and its cover.

#include <QBrush>
#include <QHash>
#include <functional>
#include <optional>

#include "document/folders/cover_file.h"
#include "document/store/directory_watcher.h"
#include "document/store/quillora_folder.h"
#include "services/files.h"

inline const char* const kCommonFileManagerRefreshNotification = "kCommonFileManagerRefreshNotification";
inline const char* const kFolderVisualDidChangeNotification = "QuilloraDrawingsFolderVisualDidChangeNotification";

class QuilloraDrawingsFolder : public QuilloraFolder, public DirectoryWatcherDelegate {
 public:
  // "key" is the directory.
  explicit QuilloraDrawingsFolder(const QVariantMap& dictionary);

  // While the application is out of sight no folder follows what other programs do in it; afterwards all catch up.
  static void stopPresentingFolders();
  static void startPresentingFolder();

  QString folderPath() const { return folderPath_; }
  void setFolderPath(const QString& path);
  QString folderTitle() const;
  QString folderPrefix() const;  // the owner
  bool isFolderProprietary() const;
  bool isHidden() const;
  bool isUbiquitous() const;  // it lies in the cloud, and is known only by the drive's last listing

  // Oldest first. After a change in the directory only the packages that changed are read again.
  DrawingEntries getFolderDescriptor();
  void readAhead();  // in the background, before somebody opens the folder
  int numberOfDrawings() override { return int(getFolderDescriptor().size()); }
  void forceRefresh();
  void refreshContentWithCompletion(const std::function<void(bool)>& done);
  void setPredicate(std::function<bool(const DrawingEntry&)> predicate);  // which drawings are shown
  bool hasPredicate() const { return bool(predicate_); }
  int getIndexOfFile(const QString& path);                                            // −1: not in this folder
  [[nodiscard]] bool rotateDrawing(const QString& package, Orientation orientation);  // its name; not in the cloud
  bool isFileInFolder(const QString& path) const;

  int sortingValue() const { return sortingValue_; }  // 0 creation date, 1 modification date
  void setSortingValue(int value);

  CoverFile cover() const;  // as it is now
  int folderModel() const { return cover().folderModel(); }
  int backgroundColorIndex() const { return cover().backgroundColorIndex(); }  // these are NotFound for other covers
  int backgroundPatternIndex() const { return cover().backgroundPatternIndex(); }
  int backgroundDrawingIndex() const { return cover().backgroundDrawingIndex(); }
  int backgroundUserDrawingIndex();
  QBrush backgroundColor() const;  // a pattern, unless it is a plain colour; none without a cover
  QImage folderBackgroundImageShouldTile(bool* tile = nullptr) const;
  // A cover that is still being copied is waited for, two seconds at most. `done` runs once; null: none came.
  void loadBackgroundImage(std::function<void(const QImage&)> done, int tries = 10);

  void directoryDidChange(DirectoryWatcher* watcher) override;

 private:
  struct Known {
    QByteArray stamp;
    DrawingEntry entry;
    // Only if it has changed since. Without a name: there is no drawing in it.
    static Known read(const Files::Entry& package, const Known& before);
  };
  QList<Files::Entry> packages() const;
  QString getFolderKey() const;
  void storeSortingValue() const;
  void watch();
  QString folderPath_;
  int sortingValue_ = 0;
  std::optional<DrawingEntries> entries_;
  QHash<QString, Known> known_;  // by file name
  std::function<bool(const DrawingEntry&)> predicate_;
  Ref<DirectoryWatcher> watcher_;
  QByteArray coverStamp_;
};
