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
  // The user turns to another program, with this one still in sight.
  void applicationWillResignActive() { viewController_->saveInPassing(); }
  DrawingPimmViewController& viewController() { return *viewController_; }

  // Saves the drawing, then leaves; when it can't be saved, the user decides.
  void quit(std::function<void()> leave);

 private:
  void loadControllers();
  void launchPartDone();
  void askToLeave(std::function<void()> leave);
  ToolBoxes boxes_;
  Ref<DrawingPimmViewController> viewController_;
  int launchParts_ = 2;
  Ref<class Alert> notice_;  // about closing
};
