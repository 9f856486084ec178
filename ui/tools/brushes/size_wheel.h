#pragma once
// The wheel over the tool in hand turns the brush's size. A sample beside the tool shows it as it will paint, and goes
// when the wheel rests.

#include "ui/tools/brushes/brush_swatch.h"

class SizeWheel : public Object {
 public:
  static bool isOfUse();                            // the brush in hand has a size
  bool turn(const Wheel& wheel, const View& tool);  // whether it was of use

 private:
  void showSample(const View& tool, double opacity);
  void rest();

  Ref<QuilloraPreviewView> sample_;
};
