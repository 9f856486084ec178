#pragma once
// The box of the letters tool: the fonts, and nothing else. The brush in hand stays as it is.

#include "ui/tools/decals/side_box.h"

class QuilloraTollenFontBoxViewController : public SideBox {
 public:
  void selectAtOpening() override {}
  void loadCurrentPreset() override {}
  void loadView() override;
};
