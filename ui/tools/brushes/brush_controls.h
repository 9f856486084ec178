#pragma once
// What the brush's card and its dials have in common: they show the settings of the brush in hand, and set them.

#include "kit/controller.h"
#include "ui/tools/brushes/brush_settings.h"

class BrushControls : public Controller {
 public:
  void viewDidLoad() override;

 protected:
  virtual void settingsDidChange() = 0;  // or another brush is in hand
  virtual void readControls(BrushRecord& record) const = 0;
  void synchronizeUserDefaults(bool keep);  // the engine follows at once; `keep`: also over the next start

 private:
  bool writing_ = false;  // its own writing must not set the control under the finger
};
