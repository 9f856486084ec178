#include "ui/gallery/open_folders.h"

#include "document/store/quillora_file_manager.h"

void addFolderRecords(QuilloraFileManager& store) {}

Ref<OpenFolder> makeOpenFolder(FolderKind kind, const OpenFolderContext& context) { return {}; }
