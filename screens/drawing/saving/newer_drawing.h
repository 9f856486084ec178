#pragma once
// Draw on the tablet, find it on the desktop in the evening: while the canvas is in sight and nobody uses it, looks now
// and then whether another device has saved the open drawing, and shows that.

#include "document/store/quillora_file_manager.h"

class NewerDrawing : public Object {
 public:
  // `isFree`: nobody draws, nothing floats, is typed or is open.
  NewerDrawing(Ref<QuilloraFileManager> store, std::function<bool()> isFree);
  void look();  // at once, as when the window comes back

 private:
  const Ref<QuilloraFileManager> store_;
  const std::function<bool()> isFree_;
};
