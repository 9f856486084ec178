#pragma once
// The application: what happens at start, when it is left, and at its end.

#include "kit/host.h"
#include "ui/drawing/drawing_screen.h"

class DrawingPimmAppDelegate : public Object {
 public:
  DrawingPimmAppDelegate();
  ~DrawingPimmAppDelegate() override;

  // The folders are checked in the background; the drawing screen starts when both that and the window are done.
  void applicationDidFinishLaunching(Window& window);
  DrawingPimmViewController& viewController() { return *viewController_; }

  // Everything unsaved is on its way to the disk when this returns; `done` when it has arrived.
  void quit(std::function<void()> done);

 private:
  void launchPartDone();
  void waitForTasks(double since, std::function<void()> done);
  Ref<DrawingPimmViewController> viewController_;
  bool foldersChecked_ = false, windowShown_ = false;
  Ref<class Alert> stillSaving_;
};
