#pragma once
// Which folders the user may not delete.

#include "services/base.h"

class Alert;
class QuilloraFileManager;

Ref<Alert> refusalToDeleteFolder(QuilloraFileManager& store, int folder);  // to be shown; none: it may go
