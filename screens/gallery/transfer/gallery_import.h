#pragma once
// Files become drawings of the open folder while the user waits. For the gallery of any device, and for files that are
// handed to the application.

#include <QStringList>
#include <functional>

#include "services/desktop/desktop.h"

class QuilloraFileManager;

using ImportDone = std::function<void(bool anyImported)>;

// One after the other. What went wrong with which is told once, at the end.
void importFromURLs(Ref<QuilloraFileManager> store, const QStringList& paths, ImportDone done);
FileQuestion fileToImport();  // what the gallery asks for
