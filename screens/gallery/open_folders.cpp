#include "screens/gallery/open_folders.h"

#include <QUuid>

#include "document/store/quillora_file_manager.h"
#include "kit/controller.h"
#include "screens/gallery/community/open_community.h"
#include "screens/gallery/info/card_stack.h"
#include "screens/gallery/info/tutorial_folder.h"
#include "services/app.h"
#include "sharing/community/records/community_folder.h"

namespace {
template <class Folder>
void addInformationFolder(QuilloraFileManager& store, FolderKind kind, const QString& key) {
  if (store.folderRecord(kind) || app().device.isPhone()) return;
  const QVariantMap description{{"UUID", QUuid::createUuid().toString()}, {"type", typeName(kind)}, {"key", key}};
  store.setFolderRecord(kind, make<Folder>(description));
}
}  // namespace

void addInformationFolders(QuilloraFileManager& store) {
  addInformationFolder<QuilloraTutorialFolder>(store, FolderKind::Tutorial, "QuilloraTutorials");
  addInformationFolder<QuilloraCommunicationFolder>(store, FolderKind::Tools, "QuilloraTool");
}

void addFolderRecords(QuilloraFileManager& store) {
  store.setFolderRecord(FolderKind::Community,
                        Weak<QuilloraFolder>(&QuilloraCommunityFolder::getCommunityFolder()).lock());
  addInformationFolders(store);
}

Ref<OpenFolder> makeOpenFolder(FolderKind kind, const OpenFolderContext& context) {
  if (kind == FolderKind::Community) return make<OpenCommunity>(context);
  if (const auto cards = std::dynamic_pointer_cast<QuilloraCommunicationFolder>(context.store->folderRecord(kind)))
    return make<CardStack>(cards, context.delegate, context.gallery.view().bounds());
  return {};
}
