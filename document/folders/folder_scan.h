#pragma once
#include <QString>
#include <QStringList>
#include <vector>

#include "document/folders/folder_names.h"
#include "services/files.h"

// What the list of folders is made of: the directories in the documents folder that hold drawings.
struct FolderScan {
  QStringList folders;           // in the gallery's order
  QString inspired, activities;  // the two special ones; empty: there is none
  bool operator==(const FolderScan&) const = default;
};

// `firstTime`: this device may have a new name. If no folder is its own, hidden ones are shown again.
// `elsewhere`: the cloud's folders, which take their places among these.
FolderScan scanFolders(const QString& root, bool firstTime, std::vector<FolderPlace> elsewhere = {});

// At the start: drawings whose save was killed on a disk where that leaves them without their name.
void restoreDrawings(const QString& root);

// Of folders, and of what is in them: archives and disks of other systems may leave names that aren't UTF-8. Nobody
// sees those files, and they would be deleted with their folder.
void repairNames(const QString& root);

// Folders of packages whose owner isn't written as owners are: gives them their proper name.
void tidyFolderOwners(const QString& root);

QString mostRecentFolder(const QString& root);                          // empty: there is none
QString makeFolder(const QString& root, const QString& directoryName);  // with a number when taken; empty: failed

// Drawings anywhere in a directory, of whatever format.
bool holdsDrawings(const QString& directory);
bool isOrHoldsDrawing(const Files::Entry& entry);

// In the folders of `root`, the Trash among them.
QStringList packagesBelow(const QString& root);

// One without drawings. Somebody may keep other files in it: then it goes to the desktop's wastebasket.
bool removeEmptyFolder(const QString& path);
bool holdsOtherFiles(const QString& folder);  // than ours
bool holdsOnlyLeftovers(const QString& folder);

// While this device has no folder of its own, those that another one hid are shown again.
void revealFoldersOfEarlierDevice(const QString& root);
