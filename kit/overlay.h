#pragma once
// Whatever lies over the screen for a while: alerts, sheets, pickers, cards. Each says so here, and whoever must know
// what is on top asks here: Escape and Return, the undo keys.
//
// A controller with the usual look and motion is shown by presentOnTop() in controller.h, which ends up here.

#include <functional>

#include "kit/view.h"

struct Overlay {
  std::function<void()> cancel;   // what Escape does
  std::function<void()> confirm;  // what Return does
  bool modal = true;              // false: a panel beside which the user goes on drawing; keys that it lacks pass on
};

// The view counts as an overlay while it is in the window, until it is withdrawn. Its owner places and moves it.
void presentOverlay(View& view, Overlay overlay);
void withdrawOverlay(View& view);  // when it begins to leave; not needed if it is removed at once

bool isScreenCovered();  // by a modal overlay
bool isAnswerDue();      // a modal overlay waits for the user
// Both answer whether the key was taken. A modal overlay takes it even if it has nothing to do.
bool cancelTopOverlay();
bool confirmTopOverlay();

// For a field that is typed in. It hears no keys while a modal overlay lies over it, and Return in it is the OK of what
// it lies in: nothing, if something else has come on top by then.
bool isCovered(const View& field);
void confirmOverlayOf(const View& field);
