#include "ui/preferences/cloud/cloud_switch.h"

#include <QFileInfo>

#include "document/cloud/cloud_account.h"
#include "document/cloud/cloud_drive.h"
#include "document/folders/folder_names.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/settings.h"
#include "ui/preferences/cloud/cloud_dialog.h"

namespace {
using Dialog = QuilloraICloudDialogViewController;
using Then = std::function<void()>;

struct Switching {
  bool isRunning = false;
};

void tell(const Error& error) {
  auto alert = make<QuilloraAlertView>(tr("Cloud"), tr(QString::fromStdString(error.text)));
  alert->button(tr("OK"));
  alert->show();
}

// Nothing is drawn or deleted meanwhile: the alert has no button.
CloudFolders::Progress showProgress(std::function<void(const std::optional<Error>&)> ended) {
  const auto alert = make<QuilloraAlertView>(tr("Moving your drawings"));
  alert->setProgress(0);
  alert->show();
  return [alert, ended](bool done, std::optional<Error> error, float share) {
    alert->setProgress(share);
    if (!done) return;
    alert->dismiss();
    ended(error);
  };
}

void ask(const QString& title, const QString& text, const QString& goOn, Then proceed, Then cancel) {
  const auto question = make<QuilloraAlertView>(title, text);
  question->button(tr("Cancel"), QuilloraAlertView::CancelButton, cancel);
  question->button(goOn, QuilloraAlertView::Normal, proceed);
  question->show();
}

void moveAll(bool intoCloud, Then then, CloudFolders::Arriving arriving = CloudFolders::Arriving::HoldsUp) {
  const auto folders = CloudFolders::current();
  if (!folders) return then();
  const auto ended = [then](const std::optional<Error>& error) {
    setRemoteCloudSync(cloudDrive().isICloudSyncOn());
    if (error && error->code == EAGAIN)
      return ask(
          tr(QString::fromStdString(error->text)), tr("If you go on without them, they stay in the cloud folder."),
          tr("Go on without them"), [then] { moveAll(false, then, CloudFolders::Arriving::StaysThere); }, then);
    if (error) tell(*error);
    then();
  };
  folders->MoveAllFile(intoCloud, showProgress(ended), arriving);
}

// The next time another one can be chosen.
void forgetCloudFolder() {
  if (const auto error = settings().set(kCloudFolderSetting, {})) tell(*error);
}

void switchOn(Then then) {
  const auto move = [then](bool hidden) {
    app().defaults.set(kHiddenInCloudKey, hidden);
    moveAll(true, [then] {
      if (!cloudDrive().isICloudSyncOn()) forgetCloudFolder();
      then();
    });
  };
  const auto askAboutSharing = [move] {
    Dialog::callVariant(
        Dialog::Variant::Share, [move] { move(false); }, [move] { move(true); });
  };
  Dialog::callVariant(Dialog::Variant::Sync, askAboutSharing, [then] {
    forgetCloudFolder();
    then();
  });
}

void askToLeaveBehind(Then then) {
  const auto leave = [then] {
    if (const auto folders = CloudFolders::current()) folders->leaveBehind();
    forgetCloudFolder();
    then();
  };
  ask(tr("The cloud folder can't be reached."),
      tr("The drawings in it stay there. If you go on without it, you can choose it again later."),
      tr("Go on without it"), leave, then);
}

// A drive that hangs takes some seconds until it is given up.
void look(Then then) {
  constexpr double kUnnoticed = 0.3;  // seconds; most are quicker
  const auto waiting = make<QuilloraAlertView>(tr("Processing..."));
  loop().after(kUnnoticed, waiting.get(), "show", [waiting] { waiting->show(); });
  cloudDrive().look([waiting, then] {
    loop().cancel(waiting.get(), "show");
    waiting->dismiss();
    then();
  });
}

void switchOff(Then then) {
  look([then] {
    if (!cloudDrive().listing().isReachable) return askToLeaveBehind(then);
    moveAll(false, [then] {
      if (!cloudDrive().isICloudSyncOn()) forgetCloudFolder();
      then();
    });
  });
}

void signIn(Then then) {
  desktop().chooseFolder(
      tr("Choose a folder that is kept in step with your other devices"), [then](const QString& path) {
        if (path.isEmpty()) return then();
        // Folders would move into themselves.
        if ((path + "/Documents/").startsWith(app().files.documents + '/')) {
          tell({"Quillora", EINVAL, "This folder holds the drawings of this device. Choose another one."});
          return then();
        }
        cloudDrive().setUsed(false);  // whatever was chosen for another folder
        if (const auto error = settings().set(kCloudFolderSetting, path)) {
          tell(*error);
          return then();
        }
        switchOn(then);
      });
}
}  // namespace

void setCloudStorage(bool on, std::function<void(bool)> done) {
  const auto answer = [done] {
    if (done) done(cloudDrive().isICloudSyncOn());
  };
  if (on == cloudDrive().isICloudSyncOn() || std::exchange(app().shared<Switching>().isRunning, true)) return answer();
  const auto finish = [on, answer] {
    app().shared<Switching>().isRunning = false;
    if (on == cloudDrive().isICloudSyncOn()) {
      app().notices.post({kUseCloudNotification});
      app().notices.post({kCloudStateNotification});
    }
    answer();
  };
  if (!on)
    return Dialog::callVariant(
        Dialog::Variant::Unsync, [finish] { switchOff(finish); }, finish);
  if (cloudDrive().isSignedIn()) return switchOn(finish);
  signIn(finish);
}

bool setFolderInCloud(const QString& folder, bool inCloud, CloudFolders::Audience audience) {
  const auto folders = CloudFolders::current();
  if (!folders) return false;
  folders->confirmLeaving = [title =
                                 titleOfFolderName(QFileInfo(folder).fileName())](std::function<void(bool)> answer) {
    Dialog::callVariant(
        Dialog::Variant::Unsync, [answer] { answer(true); }, [answer] { answer(false); }, title);
  };
  // The alert comes with the first step: a question, or the wait for drawings, may come before that.
  const auto shown = std::make_shared<CloudFolders::Progress>();
  const auto progress = [shown](bool done, std::optional<Error> error, float share) {
    if (!*shown && !done)
      *shown = showProgress([](const auto& error) {
        if (error) tell(*error);
      });
    if (*shown) return (*shown)(done, error, share);
    if (error && error->code != ENOSPC) tell(*error);  // that one has been told
  };
  return folders->setFolderUbiquitous(folder, inCloud, progress, audience);
}
