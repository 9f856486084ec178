#pragma once
// How large a drawing can be on this computer. Whatever makes a canvas or a layer asks here before, so that what was
// made can be opened again.

#include <QSize>

qint64 memoryOfComputer();  // bytes
qint64 mostCanvasPixels(qint64 layers);
bool fitsMemory(QSize canvas, qint64 layers);

// Opened quickly, a drawing is there twice for a moment: as pictures, and in the engine.
bool fitsMemoryTwice(QSize canvas, qint64 layers);

struct ImaginedMemory {  // for tests: the computer has so much while this lives
  explicit ImaginedMemory(qint64 bytes);
  ~ImaginedMemory();
  ImaginedMemory(const ImaginedMemory&) = delete;
};
