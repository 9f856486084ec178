#pragma once
// Pictures on their way to and from other people. Safe on worker threads.

#include <QByteArray>
#include <QImage>

namespace community {

// JPEG or PNG of a size that a drawing can have; anything else is null.
QImage decodePicture(const QByteArray& file);

// On white. Quality in percent; empty if it can't be made.
QByteArray jpegOf(const QImage& image, int quality);
QByteArray createReduceVersionOf(const QImage& image, int longestSide, int quality);  // never enlarged

QImage rotateImage(const QImage& image, bool clockwise);

}  // namespace community
