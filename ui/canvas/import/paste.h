#pragma once
#include <QImage>
#include <QTransform>
#include <functional>

#include "engine/engine.h"

class QuilloraView;
class View;

// From a view's points to the document's pixels, however the canvas is zoomed and turned.
QTransform toDocument(const View& view, const QuilloraView& canvas);
QImage clearPicture(QSize size);     // null when memory is short
Bytes bottomRowFirst(QImage image);  // as the engine takes a layer

// Lays pixels of the document's size over the current layer, as one undo step, and closes the undo group of a cut. They
// go through the cutter, which has no grain, opacity or blending: `loadBrushAgain` is called if another one was loaded.
void pasteImageIntoCurrentLayer(QuilloraView& canvas, const Bytes& pixels, const std::function<void()>& loadBrushAgain);

// The piece that was cut out goes back, as if it never had been. Does nothing when no cut is waiting.
void takeBackCut(QuilloraView& canvas);
