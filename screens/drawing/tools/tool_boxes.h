#pragma once
// The tool boxes. The application makes them once, at its launch, and keeps them for the whole run.

#include <map>

#include "ui/tools/brushes/brush_size_box.h"
#include "ui/tools/colors/color_box.h"
#include "ui/tools/decals/decal_box.h"
#include "ui/tools/decals/letters_box.h"

struct ToolBoxes {
  std::map<QString, Ref<QuilloraBrushSizeBoxViewController>> presetBoxes;     // by tool key
  std::map<QString, Ref<QuilloraBrushSizeBoxViewController>> autoColorBoxes;  // no button of the dock opens them
  Ref<QuilloraColorBoxViewController> colorBoxViewController;
  Ref<QuilloraTollenDelcacoBoxViewController> tollenDecalcoBoxViewController;
  Ref<QuilloraTollenFontBoxViewController> tollenFontBoxViewController;
  Ref<QuilloraWallPaperBoxViewController> wallpaperBoxViewController;  // has no place in the tray
};
