#pragma once
// Our blend modes by the four letters that Photoshop documents have for them.

#include <string_view>

#include "engine/blend_mode.h"

namespace psd {

BlendMode blendModeOfKey(std::string_view key);  // normal when it is none of ours
std::string_view keyOfBlendMode(BlendMode mode);

}  // namespace psd
