#include "app/delegate.h"

#include <QLoggingCategory>

#include "app/launch_reports.h"
#include "app/push/pushed_message.h"
#include "app/shell_bridge.h"
#include "document/drawing/quillora_document.h"
#include "extras/panels/preset_sync.h"
#include "kit/controls/alert.h"
#include "services/analytics/data_analytics.h"
#include "services/app.h"
#include "services/bundle_info.h"
#include "services/desktop/desktop.h"
#include "services/secrets/secrets.h"
#include "sharing/community/screens/community_posting.h"
#include "sharing/dialogs/push_offer.h"
#include "sharing/upload/sharers.h"
#include "ui/canvas/import/import_host.h"
#include "ui/common/tools.h"
#include "ui/help/popups/help_popup.h"
#include "ui/help/promotion/ad_manager.h"
#include "ui/tools/brushes/brush_size_box.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.application", QtInfoMsg)

const QString kSessionCount = "sessionCount";
const QString kOldLogin = "QuilloraSharingCloudkitLoginPrefilled";  // of older versions: it may hold a password

struct Launched {
  Weak<DrawingPimmAppDelegate> delegate;
};

}  // namespace

Ref<DrawingPimmAppDelegate> DrawingPimmAppDelegate::sharedDelegate() {
  return app().shared<Launched>().delegate.lock();
}

QString DrawingPimmAppDelegate::appVersionString() { return "Quillora " + versionNumber(app().bundle); }

void DrawingPimmAppDelegate::resetKeychain() {
  sharers().resetKeychain();
  KWDataAnalytics::shared().resetIdentity();
}

void DrawingPimmAppDelegate::updateCloudKit() { QuilloraCloudKitViewController::update(); }

// --- Launch ------------------------------------------------------------------------------------------------------

void DrawingPimmAppDelegate::applicationDidFinishLaunching(Window& window) {
  app().shared<Launched>().delegate = this;
  ShellBridge::shared().setupAppDelegate();
  QuilloraHelpPopup::checkHelpAvailable();  // it tells a first launch by the missing count
  if (!app().defaults.value(kSessionCount).isValid()) QuilloraBrushSizeBoxViewController::nothingIsNew();
  app().defaults.set(kSessionCount, app().defaults.integerForKey(kSessionCount) + 1);
  app().defaults.remove(kOldLogin);
  app().defaults.synchronize();
  pushService().setBadgeNumber(0);
  checkFolders();
  loadControllers();
  viewController_ = make<DrawingPimmViewController>(boxes_);
  viewController_->setIsReadyToInit(false);
  window.setRootViewController(viewController_);
  handedOver_ = make<HandedOverFiles>(HandedOverFiles::Screen{
      .layDown = [] { importHost()->layDown(); },
      .isFree = [this] { return viewController_->isFreeToLoadImages(); },
      .loadImages = [this](const QStringList& paths, auto done) { viewController_->loadImages(paths, done); }});
  setupPrompts();
  followLifeCycle();
  AdManager::sharedManager().checkAds();
}

void DrawingPimmAppDelegate::setupPrompts() {
  viewController_->galleryDidAppear.connect(this, "promotion", [] { ShellBridge::shared().showAdView(); });
  viewController_->galleryDidClose.connect(this, "review", [] { ShellBridge::shared().showReview(); });
  viewController_->infoSheet().didAppear.connect(this, "push", [this] { push_->offer(); });
  PushOffer::shared().offered.connect(this, "push", [this] { push_->offer(); });
  secrets().notKept.connect(this, "password", [this] {
    afterStroke([screen = Weak<DrawingPimmViewController>(viewController_)] {
      if (screen)
        screen->tell({.text = "Your password couldn't be stored. Quillora will ask for it again at the next start."});
    });
  });
  PushOffer::shared().isDrawing = [screen = Weak<DrawingPimmViewController>(viewController_)] {
    return screen && screen->isCanvasBusy();
  };
}

void DrawingPimmAppDelegate::applicationDidReceiveRemoteNotification(const QVariantMap& payload) {
  pushService().setBadgeNumber(0);
  if (const QString text = textOfPayload(payload); !text.isEmpty()) showAlertViewWithTitle(appName(app().bundle), text);
}

bool DrawingPimmAppDelegate::applicationOpenFiles(const QStringList& paths) {
  if (paths.isEmpty()) return true;
  const bool accepted = viewController_->canLoadImage();
  if (accepted)
    handedOver_->open(paths);
  else
    viewController_->tell({.text = "Choose a paper or cancel first, then open the file again."});
  return accepted;
}

// Both answers come in later turns of the loop, so the screen and its window are there by then.
void DrawingPimmAppDelegate::checkFolders() {
  const auto reports = make<LaunchReports>();
  checkFileSystemForRootFolderWithProgress(
      [reports](int done, int total) {
        qCDebug(log, "%d , %d", done, total);
        desktop().setIdleTimerDisabled(true);  // only a check that has work to do takes long
        reports->updateProgressIndicator(done, total);
      },
      [reports, self = Weak<DrawingPimmAppDelegate>(this)](const FolderCheck& found) {
        desktop().setIdleTimerDisabled(false);
        if (!self) return;
        reports->callErrorOnMovingIfNeeded(found);
        const auto& screen = self->viewController_;
        screen->setIsReadyToInit(true);
        loop().after(0, self.get(), "initialize", [screen] { screen->initialize(); });
      });
}

void DrawingPimmAppDelegate::loadControllers() {
  for (const Tool& tool : kTray)
    if (tool.box != Tool::Box::Pages) boxes_.presetBoxes[tool.key] = make<QuilloraBrushSizeBoxViewController>(tool.key);
  for (const char* key : {"Criterium", "Rotring", "PenInk", "PenPaint", "Chalk", "LargePaint", "FinePaint", "AirBrush"})
    boxes_.autoColorBoxes[key] = make<QuilloraBrushSizeBoxViewController>(key);
  boxes_.colorBoxViewController = make<QuilloraColorBoxViewController>();
  boxes_.colorBoxViewController->setEditable(true);
  boxes_.wallpaperBoxViewController = make<QuilloraWallPaperBoxViewController>();
  boxes_.tollenDecalcoBoxViewController = make<QuilloraTollenDelcacoBoxViewController>();
  boxes_.tollenFontBoxViewController = make<QuilloraTollenFontBoxViewController>();
}

// --- Life cycle --------------------------------------------------------------------------------------------------

void DrawingPimmAppDelegate::followLifeCycle() {
  app().willResignActive.connect(this, "", [this] { applicationWillResignActive(); });
  app().didEnterBackground.connect(this, "", [this] { applicationDidEnterBackground(); });
  app().willEnterForeground.connect(this, "", [this] { applicationWillEnterForeground(); });
  app().didBecomeActive.connect(this, "", [this] { applicationDidBecomeActive(); });
  app().willTerminate.connect(this, "", [this] { applicationWillTerminate(); });
}

void DrawingPimmAppDelegate::applicationWillResignActive() {
  DrawingPimmViewController& screen = *viewController_;
  const auto store = screen.fileManager();
  if (!store) return;
  // A paper that is only being tried has cleared the bottom layer.
  screen.paperPickerViewController().cancelPickingColor();
  screen.importer().settle();
  const int task = app().beginBackgroundTask();
  if (quitting_ || screen.isLeftToSave()) {
    screen.setCantPause(true);
    store->saveWithSynchronization(quitting_);
    screen.setCantPause(false);
  }
  store->whenReady([task] { app().endBackgroundTask(task); });  // drawings may be on their way to another folder
}

void DrawingPimmAppDelegate::applicationDidLoseFocus() {
  constexpr double kLookUp = 180;  // seconds; who stays away for longer finds everything as after minimising
  viewController_->saveInPassing();
  loop().after(kLookUp, this, "away", [this] { applicationWillResignActive(); });
}

void DrawingPimmAppDelegate::applicationDidEnterBackground() { QuilloraDrawingsFolder::stopPresentingFolders(); }

void DrawingPimmAppDelegate::applicationWillEnterForeground() {
  QuilloraDrawingsFolder::startPresentingFolder();
  const auto store = viewController_->fileManager();
  if (store && store->isReady())
    loop().after(0, this, "refresh", [this] { viewController_->refreshFileManagerViewController(); });
}

void DrawingPimmAppDelegate::applicationDidBecomeActive() { viewController_->viewControllerDidBecomeActive(); }

void DrawingPimmAppDelegate::applicationWillTerminate() { qCDebug(log, "willTerminate"); }

// --- The end -----------------------------------------------------------------------------------------------------

void DrawingPimmAppDelegate::quit(std::function<void()> leave) {
  if (std::exchange(quitting_, true) && !isAskingToLeave()) return;  // by now there may be room: it is tried again
  importHost()->layDown();
  viewController_->fileManagerViewController().keepCover();
  const Weak<DrawingPimmAppDelegate> self(this);  // the app keeps both blocks, and outlives its delegate
  app().close(
      [this, self, leave = std::move(leave)] {
        if (!self) return;
        if (stillSaving_) stillSaving_->dismiss();
        if (!quitting_) return;  // the user went on drawing meanwhile
        const auto drawing = QuilloraDocument::currentDocument();
        if (drawing && drawing->hasChanges())
          askToLeave(leave);
        else
          leave();
      },
      [self] {
        if (self) self->sayThatItTakesLong();
      });
  if (isSending()) sayThatItTakesLong();
}

bool DrawingPimmAppDelegate::isSending() const {
  return sharers().sharingQueue.holdsApplication() || CommunityPosting::shared().holdsApplication();
}

bool DrawingPimmAppDelegate::isAskingToLeave() const { return question_ && question_->isShown(); }

void DrawingPimmAppDelegate::sayThatItTakesLong() {
  if (stillSaving_ && stillSaving_->isShown()) return;
  const bool sends = isSending();
  stillSaving_ = make<QuilloraAlertView>(sends ? tr("Sending your drawing...") : tr("Saving your drawing…"),
                                         tr("The window closes by itself when it is done."));
  stillSaving_->show();
  offerToLeave();
}

// An upload may take long, and an export to a drive that hangs for ever. The drawing itself is always waited for.
void DrawingPimmAppDelegate::offerToLeave() {
  constexpr double kLookAgain = 0.1;  // seconds
  const auto store = viewController_->fileManager();
  if (store && !store->isReady())
    return loop().after(kLookAgain, stillSaving_.get(), "leave", [this] { offerToLeave(); });
  stillSaving_->button(tr("Close all the same"), QuilloraAlertView::Destructive, [] { app().giveUpBackgroundTasks(); });
}

void DrawingPimmAppDelegate::askToLeave(std::function<void()> leave) {
  QStringList text{viewController_->takeWhyNotSaved(), tr("What you drew since it was saved last would be lost.")};
  if (isAskingToLeave()) return;
  text.removeAll(QString());
  const auto question = make<QuilloraAlertView>(tr("Your drawing isn't saved"), text.join("\n\n"));
  question->button(tr("Go on drawing"), QuilloraAlertView::CancelButton, [this] {
    quitting_ = false;
    app().setInBackground(false);
  });
  question->button(tr("Close all the same"), QuilloraAlertView::Destructive, std::move(leave));
  question->show();
  question_ = question;
  needsTheUser();
}
