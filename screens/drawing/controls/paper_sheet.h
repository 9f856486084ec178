#pragma once
// The paper picker as a sheet that slides over the whole screen from below.

#include "ui/tools/paper/paper_picker.h"

class PaperSheet : public Object {
 public:
  explicit PaperSheet(View& root) : root_(root) {}

  QuilloraPaperPickerViewController& picker() { return *picker_; }
  bool isShown() const { return shown_; }  // not on its way out
  void slideIn(bool forNewDrawing);
  void slideOut();

 private:
  View& root_;
  Ref<QuilloraPaperPickerViewController> picker_ = make<QuilloraPaperPickerViewController>();
  Ref<View> shield_ = make<View>();  // takes the touches that pass by the sheet while it comes
  bool shown_ = false;
};
