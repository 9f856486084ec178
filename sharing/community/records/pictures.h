#pragma once
// Pictures on their way to and from other people. Safe on worker threads.

#include <QByteArray>
#include <QColor>
#include <QImage>
#include <chrono>

class Queue;

namespace community {

// JPEG or PNG of a size that a drawing can have; anything else is null, and so is what takes too long.
inline constexpr std::chrono::seconds kLongestDecoding(10);
inline constexpr int kAnySide = 1 << 16;
struct PictureSides {
  int refusedAbove = kAnySide, reducedTo = kAnySide;  // the longer side, in pixels; both before anything is decoded
};
QImage decodePicture(const QByteArray& file, PictureSides sides = {},
                     std::chrono::milliseconds limit = kLongestDecoding);

// Strangers' pictures are decoded here, one after the other: the slowest of them keep one worker.
Queue& pictureQueue();

// On white. Quality in percent; empty if it can't be made.
QByteArray jpegOf(const QImage& image, int quality);
QByteArray createReduceVersionOf(const QImage& image, int longestSide, int quality);  // never enlarged

QImage rotateImage(const QImage& image, bool clockwise);

// A sheet of one colour; an equal request gives the same one while it is remembered.
QImage getEmptyImageWithSize(QSize size, const QColor& color = Qt::white);
QImage getAdjustedFillerImageForSize(QSize size);  // of this shape, at most 512 pixels high and wide

// The size of the picture's shape that is as high as `size` (lying) or as wide (standing).
QSize estimateNewSize(QSize size, const QImage& image);
QImage scaleImage(const QImage& image, QSize size);
QImage scaleImageProportionallyToSize(const QImage& image, QSize size);
QImage scaleImageWithData(const QByteArray& file, QSize size);

}  // namespace community
