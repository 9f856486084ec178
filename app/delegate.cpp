#include "app/delegate.h"

#include "document/launch_check.h"
#include "kit/alert.h"
#include "services/app.h"

namespace {
const QString kSessionCount = "sessionCount";
constexpr double kPatience = 10;  // seconds, until the window says what it is waiting for
}  // namespace

DrawingPimmAppDelegate::DrawingPimmAppDelegate() {
  app().willResignActive.connect(this, "save", [this] {
    if (viewController_) viewController_->saveBeforeLeaving();
  });
}

DrawingPimmAppDelegate::~DrawingPimmAppDelegate() { app().willResignActive.disconnect(this); }

void DrawingPimmAppDelegate::applicationDidFinishLaunching(Window& window) {
  app().defaults.set(kSessionCount, app().defaults.integerForKey(kSessionCount) + 1);
  viewController_ = make<DrawingPimmViewController>();
  viewController_->setIsReadyToInit(false);
  checkFileSystemForRootFolderWithProgress({}, [self = Weak<DrawingPimmAppDelegate>(this)] {
    if (self) self->launchPartDone();
  });
  window.setRootViewController(viewController_);
  launchPartDone();
}

void DrawingPimmAppDelegate::launchPartDone() {
  if (--launchParts_ > 0) return;
  viewController_->setIsReadyToInit(true);
  loop().post([self = Weak<DrawingPimmAppDelegate>(this)] {
    if (self) self->viewController_->initialize();
  });
}

void DrawingPimmAppDelegate::quit(std::function<void()> done) {
  if (std::exchange(quitting_, true)) return;
  app().willResignActive();
  app().willTerminate();
  loop().after(kPatience, this, "still saving", [this] {
    stillSaving_ = make<Alert>(tr("Saving your drawing…"), tr("The window closes by itself when it is done."));
    stillSaving_->show();
  });
  waitForTasks(std::move(done));
}

void DrawingPimmAppDelegate::waitForTasks(std::function<void()> done) {
  auto store = viewController_ ? viewController_->fileManager() : nullptr;
  if (app().hasBackgroundTasks() || (store && !store->isReady()))
    return loop().after(0.02, this, "wait", [this, done = std::move(done)] { waitForTasks(done); });
  loop().cancel(this);
  done();
}
