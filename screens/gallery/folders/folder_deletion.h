#pragma once
// Which folders the user may not delete.

#include "services/base.h"

class QuilloraAlertView;
class QuilloraFileManager;

Ref<QuilloraAlertView> refusalToDeleteFolder(QuilloraFileManager& store, int folder);  // to be shown; none: it may go
