#pragma once
// The merged picture of a Photoshop document, in the canvas's colours.

#include <QImage>

#include "document/formats/psd_file.h"

namespace psd {

QImage pictureOf(const Merged& merged);  // null: it is damaged

}  // namespace psd
