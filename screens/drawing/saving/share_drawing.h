#pragma once
// The share sheet, or the classic dialog, for the drawing on the canvas.

#include <QRectF>

#include "services/base.h"

class QuilloraFileManager;

// `sourceFrame`: the button that its menus stand under, in the window.
void shareOpenDrawing(const Ref<QuilloraFileManager>& store, QRectF sourceFrame);
