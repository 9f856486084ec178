#pragma once
#include <functional>

#include "document/formats/psd_file.h"

namespace psd {

// Unpacks one row at a time, so a layer far larger than the canvas takes no memory. `y` is the row on the canvas.
// False when the data don't hold all rows.
[[nodiscard]] bool forEachRow(const Plane& plane, const std::function<void(int y, ByteSpan row)>& visit);

}  // namespace psd
