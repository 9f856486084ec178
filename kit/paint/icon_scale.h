#pragma once
// A large window shows more pixels a point than the device has. Whoever opens it says so before the first icon is
// loaded, in app().shared<IconScale>(), and icons stay as sharp as the text beside them.

struct IconScale {
  double pixelsAPoint = 0;  // counts where it is above the device's
};
