#pragma once
// Where exported files go. Each answers once, and tells the user what went wrong.

#include "sharing/sheet/activity.h"

using Destination = void (*)(const Exported&, QuilloraActivity::Finish);

// Asks where. A file there is replaced, as the user has agreed to the dialog, a package after a question of its own, a
// folder never: the new one gets a number.
void shareFileAtURL(const Exported& exported, QuilloraActivity::Finish finish);
void openInOtherProgram(const Exported& exported, QuilloraActivity::Finish finish);
void attachToMail(const Exported& exported, QuilloraActivity::Finish finish);
void writeToPhotos(const Exported& exported,
                   QuilloraActivity::Finish finish);  // stops at the first that fails; of a cancelled export none stays

QString savingToPhotosTitle(qsizetype pictures);
