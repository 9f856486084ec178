#include "ui/gallery/open_folders.h"

#include "document/store/quillora_file_manager.h"
#include "sharing/community/records/community_folder.h"
#include "ui/gallery/community/open_community.h"

void addFolderRecords(QuilloraFileManager& store) {
  store.setFolderRecord(FolderKind::Community,
                        Weak<QuilloraFolder>(&QuilloraCommunityFolder::getCommunityFolder()).lock());
}

Ref<OpenFolder> makeOpenFolder(FolderKind kind, const OpenFolderContext& context) {
  if (kind == FolderKind::Community) return make<OpenCommunity>(context);
  return {};
}
