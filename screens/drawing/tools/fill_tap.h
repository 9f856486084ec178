#pragma once
#include <QPointF>

class QuilloraView;

// A tap with a filling preset: the canvas draws nothing, the area under the finger is filled instead.
void fillAtPoint(QuilloraView& canvas, QPointF drawablePixels);
