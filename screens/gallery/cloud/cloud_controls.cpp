#include "screens/gallery/cloud/cloud_controls.h"

#include "document/cloud/cloud_drive.h"
#include "document/store/quillora_file_manager.h"
#include "kit/controls/alert.h"
#include "screens/gallery/feedback.h"
#include "screens/gallery/folders/stack_slots.h"
#include "screens/gallery/gallery_controller.h"
#include "services/app.h"
#include "ui/help/popups/choice_popups.h"
#include "ui/preferences/cloud/cloud_switch.h"

QString sharingTitle(bool shared) { return shared ? tr("Share Folder is ON") : tr("Share Folder is OFF"); }

const char* cloudMarkOf(FolderCover::Cloud state) {
  if (state == FolderCover::Cloud::Shared) return "iCloudSync.folder.shared";
  return state == FolderCover::Cloud::InCloud ? "iCloudSync.folder.inCloud" : "iCloudSync.folder.notInCloud";
}

void showICloudPopUpForFolderAtIndex(QuilloraFileManager& store, int folder, View& button) {
  if (!store.isICloudSyncOn()) return setCloudStorage(true);
  if (store.hasFolderConflicts(folder)) return say(tr("Not handled yet"), {});
  if (!store.isFolderProprietaryAtIndex(folder)) {
    const auto popup = showSwitchPopup(button.bounds(), button,
                                       {.title = tr("This folder belongs to %1").arg(store.folderOwnerAtIndex(folder)),
                                        .content = tr("You can only change its settings on this device"),
                                        .value = true});
    return popup->row->setSwitchHidden(true);
  }
  const StackSlot place = slotForFolder(store, folder);
  const auto share = [place](QuilloraHelpPopupSwitchView& popup, Switch& sender) {
    QuilloraFileManager& store = *galleryHost()->fileManager();
    const auto folder = folderOfSlot(store, place);
    if (!folder) return true;
    const bool inCloud = store.isFolderUbiquitous(*folder);
    store.setFolderHidden(inCloud && !sender.on(), *folder);
    popup.row->popupTitle->setText(sharingTitle(sender.on()));
    return !inCloud && sender.on() && setFolderInCloud(place.key, true, CloudFolders::Audience::AllDevices);
  };
  const auto keep = [place](QuilloraHelpPopupSwitchView&, Switch& sender) {
    setFolderInCloud(place.key, sender.on());
    return true;
  };
  const bool inCloud = store.isFolderUbiquitous(folder), shared = inCloud && !store.isFolderHiddenAtIndex(folder);
  showSwitchPopup(button.bounds(), button,
                  {.title = sharingTitle(shared),
                   .content = tr("Share this folder between all your devices"),
                   .value = shared,
                   .handler = share},
                  SwitchChoice{.title = inCloud ? tr("Cloud Sync is ON") : tr("Cloud Sync is OFF"),
                               .content = tr("Keep this folder in the cloud"),
                               .value = inCloud,
                               .handler = keep});
}

void launchUbiquitousDownload(const QString& package, Done done) {
  const auto hasArrived = [package] {
    return cloudDrive().drawing(package) && cloudDrive().drawing(package)->head.isWhole;
  };
  const auto alert = make<QuilloraAlertView>(QString(), tr("Downloading your file"));
  alert->button(tr("Cancel"), QuilloraAlertView::CancelButton);
  alert->completion = [hasArrived, done](QuilloraAlertView& alert, int button) {
    loop().cancel(&alert, "cloud");
    done(button < 0 && hasArrived());
  };
  alert->show();
  cloudDrive().waitUntil(
      alert.get(), [package, hasArrived] { return hasArrived() || !cloudDrive().drawing(package); },
      [alert = alert.get()] { alert->dismiss(); });
}
