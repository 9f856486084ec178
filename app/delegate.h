#pragma once
// The application: what happens at its start, when it is left and comes back, and at its end.

#include "app/handed_over_files.h"
#include "app/push/push_registration.h"
#include "kit/window/window.h"
#include "screens/drawing/drawing_screen.h"

class QuilloraAlertView;

class DrawingPimmAppDelegate : public Object {
 public:
  static Ref<DrawingPimmAppDelegate> sharedDelegate();  // of the current app; none before the launch
  static QString appVersionString();                    // "Quillora 1.2.0"
  static void resetKeychain();                          // signs out everywhere, and forgets who this device is
  static void updateCloudKit();                         // for those who make brushes: shows the presets on trial

  // Folders are checked in the background; the drawing screen starts when that is done and the application is active.
  // From here on the delegate follows the app's life cycle.
  void applicationDidFinishLaunching(Window& window);
  void applicationDidLoseFocus();  // to another program, but is still in sight
  void applicationDidGetFocus() { loop().cancel(this, "away"); }
  DrawingPimmViewController& viewController() { return *viewController_; }

  // Files that are handed over become drawings, as soon as the screen is free. False: not now, and the user is told.
  bool applicationOpenFiles(const QStringList& paths);
  bool isOpeningFiles() const { return handedOver_->isBusy(); }

  // For a platform with pushed messages; see push/push_registration.h.
  PushRegistration& push() { return *push_; }
  void applicationDidReceiveRemoteNotification(const QVariantMap& payload);

  // Saves the drawing, then leaves; when it can't be saved, the user decides.
  void quit(std::function<void()> leave);
  bool isQuitting() const { return quitting_; }
  bool isAskingToLeave() const;
  Signal<> needsTheUser;  // the window must come into sight
  const ToolBoxes& boxes() const { return boxes_; }

 private:
  void loadControllers();
  void checkFolders();
  void setupPrompts();
  void followLifeCycle();
  void applicationWillResignActive();
  void applicationDidEnterBackground();
  void applicationWillEnterForeground();
  void applicationDidBecomeActive();
  void applicationWillTerminate();
  bool isSending() const;
  void sayThatItTakesLong();
  void offerToLeave();
  void askToLeave(std::function<void()> leave);

  ToolBoxes boxes_;
  Ref<DrawingPimmViewController> viewController_;
  Ref<HandedOverFiles> handedOver_;
  const Ref<PushRegistration> push_ = make<PushRegistration>();
  bool quitting_ = false;
  Ref<QuilloraAlertView> stillSaving_, question_;
};
