#pragma once
// The activities that export. Those of a folder do for each drawing what their namesakes do for one.

#include "sharing/sheet/activity.h"

// The desktop's own ways, with flat pictures.
QuilloraActivity CopyActivity(const Share& share);
QuilloraActivity MailActivity();
QuilloraActivity SaveToFileActivity();

QuilloraActivity QuilloraFolderPhotosActivity(const Share& share);
QuilloraActivity QuilloraPSDActivity();
QuilloraActivity QuilloraTransparencyActivity();
QuilloraActivity QuilloraQLKActivity();
QuilloraActivity QuilloraOpenInActivity();
QuilloraActivity QuilloraTrashActivity(const Share& share);

QuilloraActivity QuilloraFolderPDFActivity();
QuilloraActivity QuilloraFolderPSDActivity();
QuilloraActivity QuilloraFolderTransparencyActivity();
QuilloraActivity QuilloraFolderQLKActivity();

// On no sheet at present.
QuilloraActivity QuilloraFolderOpenInActivity();
QuilloraActivity QuilloraCloudActivity();
QuilloraActivity QuilloraLayersActivity();
