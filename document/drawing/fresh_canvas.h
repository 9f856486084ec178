#pragma once
// What every drawing begins with that comes onto the canvas.

#include <QSizeF>
#include <QString>

// An empty canvas of this size; colouring books have a mask. It shows what it has shown before until all of
// Engine_CompositeNextPart() is done.
void clearCanvas(QSizeF size, const QString& mask = {});
void showCanvasNow();
void takeUpLayer(int layer);
