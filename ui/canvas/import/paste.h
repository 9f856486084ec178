#pragma once
#include <QImage>
#include <functional>

class QuilloraView;

// Lays the picture over the whole current layer, as one undo step, and closes the undo group of a cut. It goes through
// the cutter, which has no grain, opacity or blending of its own: `loadBrushAgain` is called if another one was loaded.
void pasteImageIntoCurrentLayer(QuilloraView& canvas, const QImage& image, const std::function<void()>& loadBrushAgain);

// The piece that was cut out goes back, as if it never had been. Does nothing when no cut is waiting.
void takeBackCut(QuilloraView& canvas);
