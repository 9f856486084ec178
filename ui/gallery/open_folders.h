#pragma once
// The folders that are no directories: where their records come from, and what each shows when it is open.

#include "document/store/folder_kind.h"
#include "ui/gallery/open_folder.h"

class Controller;
class QuilloraFileManager;

// Gives the store the records that this device shows. Called whenever the gallery comes up.
void addFolderRecords(QuilloraFileManager& store);

struct OpenFolderContext {
  Controller& gallery;  // outlives the open folder
  Delegate<OpenFolderDelegate> delegate;
  Ref<QuilloraFileManager> store;
};
// For the store's current folder. None: it holds drawings, which the gallery shows on a `FolderSheet`.
Ref<OpenFolder> makeOpenFolder(FolderKind kind, const OpenFolderContext& context);
