#pragma once
// When the display goes away (a logout, a crashed server, a window that is killed), Qt says so and ends the process
// on the spot. That sentence is the only notice that there is, so the drawing is saved while it is being said.
// The connection to X's session manager ends the process in the same way, when a logout closes it or it crashes.

#include <QtGlobal>

class DisplayLossRescue {  // one at a time, while the current app runs
 public:
  DisplayLossRescue();
  ~DisplayLossRescue();
  DisplayLossRescue(const DisplayLossRescue&) = delete;
};
