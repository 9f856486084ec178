#include "sharing/dialogs/classic_sharing.h"

#include "kit/window/window.h"
#include "services/app.h"
#include "sharing/community/screens/community_activity.h"
#include "sharing/dialogs/compose_sheet.h"
#include "sharing/dialogs/posted_badge.h"
#include "sharing/dialogs/preparing.h"
#include "sharing/dialogs/push_offer.h"
#include "sharing/dialogs/sharing_dialog.h"
#include "sharing/sheet/activities.h"
#include "sharing/sheet/share_sheet.h"
#include "sharing/upload/sharers.h"

namespace {

using Choice = QuilloraSharingDialogButton;
using Posted = QuilloraSharingPostedType;
using Send = std::function<void(const QByteArray& png, Sent)>;

Sent confirming(Posted type, Sent done) {
  return [=](bool sent) {
    if (sent) warnUserAboutSharingWithType(type);
    if (sent) PushOffer::shared().registerForNotifications();
    done(sent);
  };
}

// What follows the preparation.
Ready sending(const Share& share, Send send, Sent done) {
  return [=](bool ready) {
    if (!ready) return done(false);
    withPictureOf(share, [=](const QByteArray& png) { png.isEmpty() ? done(false) : send(png, done); });
  };
}

void shareOnAccount(SocialAccount& account, const QString& text, const Share& share, Sent done) {
  const auto compose = [&account, text](const QByteArray& png, Sent sent) { composePost(account, png, text, sent); };
  signIn(account, sending(share, compose, done));
}

void shareOnMailImage(const Share& share, Sent done) {
  if (!checkMailProgram()) return done(false);
  MailActivity().performActivity(share, done);
}

void shareOnFacebookImage(const Share& share, Sent done) {
  shareOnAccount(sharers().facebook, {}, share, confirming(Posted::Facebook, done));
}

void shareOnTwitterImage(const Share& share, Sent done) {
  shareOnAccount(sharers().twitter, madeWithQuillora(), share, confirming(Posted::Twitter, done));
}

void shareOnDropboxImage(const Share& share, Sent done) {
  prepareDropbox([share, done = confirming(Posted::Dropbox, done)](bool ready) {
    if (!ready) return done(false);
    doShareOnDropboxImage(share, done);
  });
}

void shareOnTumblrImage(const Share& share, Sent done) {
  prepareTumblr(sending(share, doShareOnTumblrImage, confirming(Posted::Tumblr, done)));
}

void shareOnFlickrImage(const Share& share, Sent done) {
  prepareFlickr(sending(share, doShareOnFlickrImage, confirming(Posted::Flickr, done)));
}

void shareOnCloudkitImage(const Share& share, Sent done) {
  signIn(sharers().cloudkit, sending(share, doShareOnCloudkitImage, confirming(Posted::Picasa, done)));
}

void sharingDialogDidDismissWithButton(Choice choice, const Share& share, Sent done) {
  switch (choice) {
    case Choice::Cancel:
    case Choice::Picasa:
    case Choice::Behance:
      return done(false);
    case Choice::Trash:
      return QuilloraTrashActivity(share).performActivity(share, done);
    case Choice::Mail:
      return shareOnMailImage(share, done);
    case Choice::Photos:
      return shareOnPhotosImage(share, done);
    case Choice::Facebook:
      return shareOnFacebookImage(share, done);
    case Choice::Twitter:
      return shareOnTwitterImage(share, done);
    case Choice::Dropbox:
      return shareOnDropboxImage(share, done);
    case Choice::Tumblr:
      return shareOnTumblrImage(share, done);
    case Choice::Flickr:
      return shareOnFlickrImage(share, done);
    case Choice::Cloudkit:
      return shareOnCloudkitImage(share, done);
    case Choice::Quillorad:
      return QuilloraCommunityActivity(share).performActivity(share, done);
    case Choice::Export:
      return shareOnCloudImage(share, done);
    case Choice::More:
      return showShareSheet(share, [done](const QString&, bool completed) { done(completed); });
    case Choice::Copy:
      return CopyActivity(share).performActivity(share, done);
  }
}

}  // namespace

bool prefersClassicSharing() { return app().defaults.integerForKey("QuilloraInfoLegacyShare") != 0; }

void showSharingDialog(const Share& share, Sent done) {
  if (!done) done = [](bool) {};
  const auto dialog = QuilloraSharingDialog::dialogWithDelegate(
      [=](Choice choice) { sharingDialogDidDismissWithButton(choice, share, done); });
  if (!QuilloraTrashActivity(share).isOffered) dialog->disableButton(Choice::Trash);
  if (!QuilloraCommunityActivity(share).isOffered) dialog->disableButton(Choice::Quillorad);
  dialog->showOnView(keyWindow()->root(), true);
}
