#pragma once
// Shows whether the device keeps its drawings in the cloud. A tap switches that on, or else lets the user say whether
// new folders are shared. It never switches the cloud off: the preferences do.

#include "ui/common/button.h"

class GlobalCloudButton : public DrawingPimmButton {
 public:
  explicit GlobalCloudButton(QRectF frame);
  ~GlobalCloudButton() override;

 private:
  void updateiCloudGlobalButton();
  void iCloudGlobalUsed();
};
