#pragma once
// Cuts with a picture of the area instead of its outline. What was cut out goes to the canvas's delegate, not into a
// sticker.

#include <QPainterPath>
#include <QPolygonF>

class QuilloraView;

// In canvas points. The layer is read first, so this ends in the next frame.
void legacyMaskCutterWithPath(QuilloraView& view, const QPainterPath& path);

// Inside the engine's frame: a lasso's points, to be closed here. Without points everything on the layer is cut.
void answerFilling(QuilloraView& view, QPolygonF points);
