#pragma once
// The share sheet for what the gallery shows, on any device. Drawings are named by their packages.

#include "sharing/sheet/share_sheet.h"

class QuilloraFileManager;

using ShareDone = std::function<void(bool completed)>;

// One drawing of the open folder; no package: the one on the canvas.
void showActivityView(const Ref<QuilloraFileManager>& store, const QString& package, ShareDone done = {});
// The same for a drawing's own share button: the classic sharing dialog, if the user prefers that to the sheet.
void shareAsPreferred(const Ref<QuilloraFileManager>& store, const QString& package, ShareDone done = {});
// For the envelope, which shows the flat picture. If that can't be made the user is told, and `use` doesn't run.
void withPictureAndShareOf(const Ref<QuilloraFileManager>& store, const QString& package,
                           std::function<void(const Share&, const QImage&)> use);
// Of the open folder, in this order.
void shareElements(const Ref<QuilloraFileManager>& store, const QStringList& packages, ShareDone done);
void shareFolderWithIndex(const Ref<QuilloraFileManager>& store, int folder, ShareDone done);
