#pragma once
// Gets the watercolours ready before one is taken up, while nothing moves on the screen. They need more programs than
// all other tools together, and on a new machine the driver takes up to a tenth of a second to build each. It keeps
// them for the next start.

#include "services/base.h"

class Window;

class WashRehearsal : public Object {
 public:
  explicit WashRehearsal(Window& window);

 private:
  void goOn(double delay);

  int programs_ = 1;  // 0: all are there
};
