#include "document/package/memory.h"

#include <unistd.h>

#include <atomic>

namespace {

// For each pixel, as measured. The engine has buffers of the canvas's size for strokes, undo and saving.
constexpr qint64 kBytesOfLayer = 4, kBytesOfEngine = 20, kBytesOfOpening = 10;

std::atomic<qint64> imagined = 0;

qint64 mostPixels(qint64 bytesOfPixel) { return memoryOfComputer() / 4 * 3 / bytesOfPixel; }

qint64 areaOf(QSize size) { return qint64(size.width()) * size.height(); }

}  // namespace

qint64 memoryOfComputer() {
  return imagined > 0 ? qint64(imagined) : qint64(::sysconf(_SC_PHYS_PAGES)) * ::sysconf(_SC_PAGESIZE);
}

qint64 mostCanvasPixels(qint64 layers) { return mostPixels(layers * kBytesOfLayer + kBytesOfEngine); }

bool fitsMemory(QSize canvas, qint64 layers) { return areaOf(canvas) <= mostCanvasPixels(layers); }

bool fitsMemoryTwice(QSize canvas, qint64 layers) {
  return areaOf(canvas) <= mostPixels(2 * layers * kBytesOfLayer + kBytesOfEngine + kBytesOfOpening);
}

ImaginedMemory::ImaginedMemory(qint64 bytes) { imagined = bytes; }
ImaginedMemory::~ImaginedMemory() { imagined = 0; }
