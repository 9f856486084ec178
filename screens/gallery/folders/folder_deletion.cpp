#include "screens/gallery/folders/folder_deletion.h"

#include "document/store/quillora_file_manager.h"
#include "kit/controls/alert.h"
#include "services/app.h"

Ref<QuilloraAlertView> refusalToDeleteFolder(QuilloraFileManager& store, int folder) {
  if (store.folderKind(folder) != FolderKind::User) return {};
  Ref<QuilloraAlertView> refusal;
  if (!store.isFolderProprietaryAtIndex(folder))
    refusal = make<QuilloraAlertView>(tr("This folder belongs to %1").arg(store.folderOwnerAtIndex(folder)),
                                      tr("You can only change its settings on this device"));
  else if (store.numberOfUserFolders() == 1)
    refusal = make<QuilloraAlertView>(tr("Delete"), tr("You can't delete the first folder !"));
  if (refusal) refusal->button(tr("OK"));
  return refusal;
}
