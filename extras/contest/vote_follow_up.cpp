#include "extras/contest/vote_follow_up.h"

#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/settings.h"
#include "sharing/dialogs/compose_sheet.h"
#include "sharing/dialogs/push_offer.h"
#include "sharing/upload/sharers.h"

namespace {

constexpr int kLongestWait = 120;  // seconds

void mailTheLink(const QString& link, const QByteArray& png) {
  Mail mail{.subject = "Quillora", .body = tr("Please vote for my drawing: ") + link};
  const QString picture = app().files.scratch() + "/Quillora.png";
  if (!png.isEmpty() && Files::writeWhole(picture, png)) mail.attachments << picture;
  desktop().composeMail(mail, [](std::optional<Error> error) {
    if (error) tellError(tr("Email"), QString::fromStdString(error->text));
  });
}

}  // namespace

int VoteFollowUp::addPost() {
  sharingResult_[++lastKey_] = {};
  return lastKey_;
}

void VoteFollowUp::choose(int post, State state, const QByteArray& png) {
  if (sharingResult_.contains(post)) sharingResult_[post] = {state, png};
}

void VoteFollowUp::picasaSharingDidFail(int post) {
  sharingResult_.erase(post);
  tellError(tr("Post on website"), tr("Unable to send your drawing.\nPlease try later...\n").trimmed());
}

void VoteFollowUp::waitForSharingResult(int post, int index, int secondsWaited) {
  if (!sharingResult_.contains(post)) return;
  if (sharingResult_[post].state == State::Posting && secondsWaited < kLongestWait)
    return loop().after(1, this, nullptr, [=, this] { waitForSharingResult(post, index, secondsWaited + 1); });
  const Entry entry = sharingResult_.extract(post).mapped();
  if (index >= 0 && entry.state != State::Posting) followUp(entry, index);
}

void VoteFollowUp::followUp(const Entry& entry, int index) {
  const auto offerPush = [](bool) { PushOffer::shared().registerForNotifications(); };
  if (entry.state == State::Declined || !settings().isSet("contest/server")) return offerPush(false);
  const QUrl page(QString("/quillora/image.php?id=%1").arg(index));
  const QString link = settings().address("contest/server").resolved(page).toString();
  if (entry.state == State::Mail) return mailTheLink(link, entry.sharingImage);
  if (entry.state == State::Twitter)
    return composePost(sharers().twitter, entry.sharingImage, tr("Please vote for my drawing!\n") + link, offerPush);
  composePost(sharers().facebook, entry.sharingImage, tr("Please vote for my drawing: ") + link, offerPush);
}
