#pragma once
// The folders that are no directories: where their records come from, and what each shows when it is open.

#include "document/folders/folder_kind.h"
#include "screens/gallery/open_folder.h"

class Controller;
class QuilloraFileManager;

// Give the store the records that this device shows: those of cards soon after the start, since the tutorials ask for
// new movies; all of them whenever the gallery comes up.
void addInformationFolders(QuilloraFileManager& store);
void addFolderRecords(QuilloraFileManager& store);

struct OpenFolderContext {
  Controller& gallery;  // outlives the open folder
  Delegate<OpenFolderDelegate> delegate;
  Ref<QuilloraFileManager> store;
};
// For the store's current folder. None: it holds drawings, which the gallery shows on a `FolderSheet`.
Ref<OpenFolder> makeOpenFolder(FolderKind kind, const OpenFolderContext& context);
