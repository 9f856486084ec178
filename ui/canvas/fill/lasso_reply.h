#pragma once
// A lasso was closed: the engine asks which area to fill, and how. When the canvas is cutting, the area is lifted off
// the layer as a sticker instead.

#include <QPolygonF>

#include "engine/engine.h"

class QuilloraView;

// Inside the engine's frame. `outline` is in canvas points; empty: a tap.
void answerLasso(QuilloraView& view, QPolygonF outline);

// How the area is to be painted, by the settings of the fill; the area itself is still missing.
TesselationResult fillingReply(QuilloraView& view);
// The outline is drawn with a brush. A guide bends it only if it asks to.
void sendReply(void (*send)(TesselationResult), TesselationResult result);

// How far the view is turned, radians.
float currentRotation(const QuilloraView& view);
