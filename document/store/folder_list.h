#pragma once
// The directories of drawings in the gallery's order: the user's folders, then the inspired folder, then the
// activities folder. The disk is the truth: after every change it is read again.

#include <QStringList>
#include <map>

#include "document/store/quillora_drawings_folder.h"

class FolderList {
 public:
  bool scan(bool firstTime = false);  // whether anything changed
  void updateFolderURL(const QString& from, const QString& to);

  int count() const { return int(foldersPath_.size()); }
  int userCount() const { return count() - (communityInspiredFolderIndex_ >= 0) - (activitiesFolderIndex_ >= 0); }
  int communityInspiredFolderIndex() const { return communityInspiredFolderIndex_; }  // −2: there is none
  int activitiesFolderIndex() const { return activitiesFolderIndex_; }                // −3: there is none
  int indexOf(const QString& path) const { return int(foldersPath_.indexOf(path)); }
  QString path(int index) const { return foldersPath_.value(index); }

  // Of a directory in the list, or the Trash's.
  Ref<QuilloraDrawingsFolder> folderAt(const QString& path);

 private:
  QStringList foldersPath_;
  int communityInspiredFolderIndex_ = -2, activitiesFolderIndex_ = -3;
  std::map<QString, Ref<QuilloraDrawingsFolder>> drawingsFolders_;
};
