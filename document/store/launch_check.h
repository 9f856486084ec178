#pragma once
// What is checked at each launch: drawings and folders of older versions get their present form, loose drawings a
// folder, and there is always a folder to draw in. Nothing is deleted before what replaces it is there.

#include <QString>
#include <functional>

using Progress = std::function<void(int done, int total)>;

struct FolderCheck {
  bool canKeepDrawings = true;  // otherwise nothing else was tried
  bool allUpdated = true;
};

// In the background. `progress` and `done` come on the main thread, the first only when there is something to count.
void checkFileSystemForRootFolderWithProgress(Progress progress, std::function<void(const FolderCheck&)> done);

// The newest folder that drawings can be made in; makes one when there is none. Empty: that failed.
QString getMostRecentDirectoryURL();

// Of still older versions, done when the store is made.
void prepareTollenVersion();         // "folders.plist"
void moveOldDescriptionsToCaches();  // "IMG_00000001.xml"
