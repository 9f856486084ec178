#include "app/delegate.h"

#include "document/launch_check.h"
#include "document/quillora_document.h"
#include "kit/alert.h"
#include "services/app.h"
#include "ui/drawing/screen_layout.h"

namespace {
const QString kSessionCount = "sessionCount";
}

DrawingPimmAppDelegate::DrawingPimmAppDelegate() {
  app().willResignActive.connect(this, "save", [this] {
    if (viewController_) viewController_->saveBeforeLeaving();
  });
}

DrawingPimmAppDelegate::~DrawingPimmAppDelegate() { app().willResignActive.disconnect(this); }

void DrawingPimmAppDelegate::applicationDidFinishLaunching(Window& window) {
  app().defaults.set(kSessionCount, app().defaults.integerForKey(kSessionCount) + 1);
  loadControllers();
  viewController_ = make<DrawingPimmViewController>(boxes_);
  viewController_->setIsReadyToInit(false);
  checkFileSystemForRootFolderWithProgress({}, [self = Weak<DrawingPimmAppDelegate>(this)] {
    if (self) self->launchPartDone();
  });
  window.setRootViewController(viewController_);
  launchPartDone();
}

void DrawingPimmAppDelegate::loadControllers() {
  for (const ToolSlot& tool : kToolSlots)
    boxes_.presetBoxes[tool.key] = make<QuilloraBrushSizeBoxViewController>(tool.key);
  boxes_.colorBoxViewController = make<QuilloraColorBoxViewController>();
}

void DrawingPimmAppDelegate::launchPartDone() {
  if (--launchParts_ > 0) return;
  viewController_->setIsReadyToInit(true);
  loop().post([self = Weak<DrawingPimmAppDelegate>(this)] {
    if (self) self->viewController_->initialize();
  });
}

void DrawingPimmAppDelegate::quit(std::function<void()> leave) {
  if (notice_ && notice_->isShown()) return;
  app().close(
      [this, leave = std::move(leave)] {
        if (notice_) notice_->dismiss();
        const auto drawing = QuilloraDocument::currentDocument();
        drawing && drawing->hasChanges() ? askToLeave(leave) : leave();
      },
      [this] {
        notice_ = make<Alert>(tr("Saving your drawing…"), tr("The window closes by itself when it is done."));
        notice_->show();
      });
}

void DrawingPimmAppDelegate::askToLeave(std::function<void()> leave) {
  const QString why = viewController_->whyNotSaved();
  notice_ = make<Alert>(tr("Your drawing isn't saved"), (why.isEmpty() ? why : why + "\n\n") +
                                                            tr("What you drew since it was saved last would be lost."));
  notice_->button(tr("Go on drawing"), Alert::CancelButton, [] { app().setInBackground(false); });
  notice_->button(tr("Close all the same"), Alert::Destructive, std::move(leave));
  notice_->show();
}
