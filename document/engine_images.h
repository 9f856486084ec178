#pragma once
// The engine's pixels as pictures, and back. Sizes are in pixels; the first row is on top.

#include <QImage>
#include <functional>

#include "document/orientation.h"
#include "engine/engine.h"

// Shares the bytes instead of copying them. Null if there are none, or not as many as the size needs.
QImage imageWithPixels(const Bytes& rgba, QSize size);
Bytes bytesOf(const QImage& image);  // none for a null picture

enum class WetPaint { Without, With };
enum class HiddenPaper { Clear, Checkered };
using ImageAnswer = std::function<void(const QImage&)>;

// Answered in the engine's next frame, after all that was asked for before. An empty layer has a null picture.
void requestLayerImage(int layer, QSize size, WetPaint wet, ImageAnswer answer);
void requestPreviewImage(QSize size, HiddenPaper paper, ImageAnswer answer);

// One frame of the canvas now, in which the engine runs and answers what is queued: not from within one.
void runEngineFrame();

void redrawCanvas();       // soon
QSizeF usualCanvasSize();  // of a drawing that brings no size, in pixels
QSize canvasSize();        // of the drawing on it
int longestCanvasSide();   // a longer drawing could neither be shown nor saved
Orientation canvasOrientation();

void selectCanvasLayer(int layer);

// Wet paint and a floating sticker are down when this returns, without an overlay.
void dryCanvas();

// The same pictures at once, by such a frame. An empty size is the drawing's own.
QImage layerImage(int layer, QSize size = {});  // without wet paint: dry first
QImage previewImage(QSize size = {});

QImage smallCanvasImage();  // half as wide and high, with all paint dry
