#include "document/store/quillora_folder.h"

QuilloraFolder::QuilloraFolder(CommonFileManager* fileManager, const QVariantMap& dictionary)
    : fileManager_(fileManager),
      uuid_(dictionary.value("UUID").toString()),
      title_(dictionary.value("title").toString()) {}

QVariantMap QuilloraFolder::descriptor() const { return {{"UUID", uuid_}, {"title", title_}}; }
