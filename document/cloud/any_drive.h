#pragma once
// What lies where, on this device or in the cloud. On the main thread: for the cloud these answer from its last
// listing, since its drive may hang.

#include <QStringList>

bool existsOnAnyDrive(const QString& path);  // a folder or a drawing
QStringList namesOnAnyDrive(const QString& folder);
qint64 nextDrawingNumber(const QStringList& folders);  // one more than the highest in these folders
