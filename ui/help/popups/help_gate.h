#pragma once
// What the launch has decided about hints.

struct HelpGate {
  bool firstRun = false;  // of this installation
  bool whatsNew = false;  // the first run after an upgrade
  bool usedUp = false;    // nothing passes: for tests and photographs of other subjects
};
