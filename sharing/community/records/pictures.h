#pragma once
// Pictures on their way to and from other people. Safe on worker threads.

#include <QByteArray>
#include <QColor>
#include <QImage>

namespace community {

// JPEG or PNG of a size that a drawing can have; anything else is null. A larger one than `longestSide` is reduced
// while it is read.
inline constexpr int kAnySide = 1 << 16;
QImage decodePicture(const QByteArray& file, int longestSide = kAnySide);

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
