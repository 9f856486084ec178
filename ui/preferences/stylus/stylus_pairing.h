#pragma once
// Starts and releases the kits for the stylus screen, and keeps the current stylus type in step with them.

#include "kit/controller.h"

class StylusPairing : public Object {
 public:
  StylusPairing();

  // Answers the kit's view that asks for the stylus's tip; none when there is no kit.
  Ref<Controller> pairAdonit();
  void unpairAdonit();
  void unpairWacom();
  void unpairApple();  // the platform's pen
  void unpairAll();
  static void takeWhatWasDiscovered();  // when the discovery popover has answered

 private:
  void jotConnectionDidChange();
  Ref<Controller> adonitPairing_;
};
