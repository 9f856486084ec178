#pragma once
// The outlines of a Photoshop document that mask a layer.

#include <QImage>

#include "document/formats/psd_file.h"

namespace psd {

// As the alpha of a picture of the canvas's size. Outlines are joined, cut out of each other or crossed, one by one.
QImage imageOfPath(const Mask& mask, QSize canvas);

// What that takes: a few bytes can ask for any amount of work.
std::int64_t pixelsToFill(const Mask& mask, QSize canvas);

}  // namespace psd
