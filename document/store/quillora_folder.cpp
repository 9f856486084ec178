#include "document/store/quillora_folder.h"

QuilloraFolder::QuilloraFolder(const QVariantMap& dictionary)
    : uuid_(dictionary.value("UUID").toString()), title_(dictionary.value("title").toString()) {}

QVariantMap QuilloraFolder::descriptor() const { return {{"UUID", uuid_}, {"title", title_}}; }
