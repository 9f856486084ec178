#pragma once
// What a preset's file tells the interface about it.

#include <optional>

#include "ui/common/preset_name.h"

struct PresetTip {
  QString name;   // what people call it, a key of the texts; may be empty
  QString image;  // its stroke is "<image>.on.png" and "<image>.off.png"; may be empty
};

std::optional<PresetTip> readPresetTip(const PresetName& preset);  // none when the file can't be read
