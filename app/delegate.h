#pragma once
// The application: what happens at its start, when it is left, and at its end.

#include "kit/window.h"
#include "ui/drawing/drawing_screen.h"

class DrawingPimmAppDelegate : public Object {
 public:
  DrawingPimmAppDelegate();
  ~DrawingPimmAppDelegate() override;

  // Folders are checked in the background; the drawing screen starts when both that and the window are done.
  void applicationDidFinishLaunching(Window& window);
  DrawingPimmViewController& viewController() { return *viewController_; }

  // The open drawing is saved; `done` when everything has arrived on the disk. If that takes long, the window says so.
  void quit(std::function<void()> done);

 private:
  void launchPartDone();
  void waitForTasks(std::function<void()> done);
  Ref<DrawingPimmViewController> viewController_;
  int launchParts_ = 2;
  bool quitting_ = false;
  Ref<class Alert> stillSaving_;
};
