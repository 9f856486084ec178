#include "screens/gallery/cloud/global_cloud_button.h"

#include "document/cloud/cloud_drive.h"
#include "screens/gallery/cloud/cloud_controls.h"
#include "services/app.h"
#include "ui/help/popups/choice_popups.h"
#include "ui/preferences/cloud/cloud_switch.h"

namespace {
bool isShared() { return !app().defaults.boolForKey(kHiddenInCloudKey); }
}  // namespace

GlobalCloudButton::GlobalCloudButton(QRectF frame) : DrawingPimmButton(frame) {
  setName("gallery.cloud");
  on(Control::UpInside, this, "cloud", [this] { iCloudGlobalUsed(); });
  app().notices.observe(kUseCloudNotification, this, "cloud", [this](const Notice&) { updateiCloudGlobalButton(); });
  updateiCloudGlobalButton();
}

GlobalCloudButton::~GlobalCloudButton() { app().notices.forget(this); }

void GlobalCloudButton::updateiCloudGlobalButton() {
  const char* const inUse = isShared() ? "iCloudSync.shareCloud" : "iCloudSync.inCloud";
  setImage(imageNamed(cloudDrive().isICloudSyncOn() ? inUse : "iCloudSync.folderCustomize.OFF"));
}

void GlobalCloudButton::iCloudGlobalUsed() {
  if (!cloudDrive().isICloudSyncOn()) return setCloudStorage(true);
  const auto share = [self = Weak<GlobalCloudButton>(this)](QuilloraHelpPopupSwitchView& popup, Switch& sender) {
    app().defaults.set(kHiddenInCloudKey, !sender.on());
    popup.accessoryRow->popupTitle->setText(sharingTitle(sender.on()));
    popup.row->setOn(sender.on());
    if (self) self->updateiCloudGlobalButton();
    return false;
  };
  const Image shared = imageNamed("Cloud sync ON share ON"), hidden = imageNamed("Cloud sync ON");
  const auto popup = showSwitchPopup(bounds(), *this,
                                     {.title = tr("Cloud Sync is ON"),
                                      .content = tr("All your drawings are saved to iCloud."),
                                      .value = isShared(),
                                      .onImage = shared,
                                      .offImage = hidden},
                                     SwitchChoice{.title = sharingTitle(isShared()),
                                                  .content = tr("Share your drawings between all your devices"),
                                                  .value = isShared(),
                                                  .handler = share});
  popup->row->setSwitchHidden(true);
}
