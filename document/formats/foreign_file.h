#pragma once
// Another program's file while it is read. That program may cut it meanwhile, which would end this one if the file were
// mapped into memory; and the toolkit maps every QFile that it decodes. The user may also give it up: see Watchdog.

#include <QFile>
#include <memory>

// Only to be read. Once its job is given up it ends, and with it whoever decodes it. Null: it is missing, no regular
// file, or longer than any picture.
std::unique_ptr<QIODevice> openForeignFile(const QString& path);

// A copy that nobody else reaches, so that it can be mapped; it goes with the object. Null: it can't be read, or there
// is no room for it.
std::unique_ptr<QFile> copyForeignFile(const QString& path, qint64 longest);
