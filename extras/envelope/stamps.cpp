#include "extras/envelope/stamps.h"

#include "services/app.h"
#include "sharing/community/screens/community_activity.h"
#include "sharing/sheet/activities.h"
#include "sharing/upload/sharers.h"

namespace {

using Send = decltype(StampRule::send);

Send ofShare(std::function<void(const Share&, Sent)> send) {
  return [send](const Share& share, const QByteArray&, Sent sent) { send(share, sent); };
}

StampRule networkStamp(QuilloraSharing& sharer, std::function<void(Ready)> prepare,
                       std::function<void(const QByteArray&, Sent)> send) {
  if (!prepare) prepare = [&sharer](Ready ready) { signIn(sharer, ready); };
  return {sharer.title().toLower(),
          sharer.title(),
          [&sharer] { return checkSetUp(sharer); },
          [prepare](const Share&, Ready ready) { prepare(ready); },
          [send](const Share&, const QByteArray& png, Sent sent) { send(png, sent); },
          &sharer};
}

StampRule accountStamp(SocialAccount& account, const QString& message) {
  return networkStamp(account, {}, [&account, message](const QByteArray& png, Sent sent) {
    sendToAccount(account, png, message, sent);
  });
}

StampRule dropboxStamp() {
  StampRule stamp = networkStamp(sharers().dropbox, prepareDropbox, {});
  stamp.send = [](const Share& share, const QByteArray& png, Sent sent) { sendToDropbox(png, share.title, sent); };
  stamp.sharer = nullptr;  // a folder on this computer needs neither a sign-in nor a connection
  return stamp;
}

// Its form posts by itself, so the stamp goes home and nothing is posted a second time.
void openCommunityForm(const Share& share, Ready ready) {
  QuilloraCommunityActivity(share).performActivity(share, [ready](bool) { ready(false); });
}

void savePhoto(const Share& share, Sent sent) { QuilloraFolderPhotosActivity(share).performActivity(share, sent); }

}  // namespace

QList<StampRule> stampRules() {
  return {
      accountStamp(sharers().facebook, {}),
      {"mail", tr("Mail"), checkMailProgram, {}, ofShare(MailActivity().performActivity), nullptr, false},
      {"photo", tr("Photos"), {}, {}, ofShare(savePhoto)},
      accountStamp(sharers().twitter, madeWithQuillora()),
      {"community", tr("Community"), {}, openCommunityForm},
      {"layers", tr("Photos with layers"), {}, {}, ofShare(shareOnPhotosImage)},
      networkStamp(sharers().tumblr, prepareTumblr, doShareOnTumblrImage),
      dropboxStamp(),
      networkStamp(sharers().flickr, prepareFlickr, doShareOnFlickrImage),
      networkStamp(sharers().cloudkit, {}, doShareOnCloudkitImage),
  };
}

void postWithStamps(const QList<StampRule>& chosen, const Share& share, std::function<void()> done,
                    std::function<void()> posted) {
  QList<StampRule> stamps = chosen;
  const auto needsNetwork = [](const StampRule& stamp) { return stamp.sharer != nullptr; };
  const bool isOffline = std::ranges::any_of(stamps, needsNetwork) && !networkIsReachable();
  if (isOffline) stamps.removeIf(needsNetwork);
  if (std::ranges::count(stamps, "layers", &StampRule::name) > 0)  // they bring the flat picture along
    stamps.removeIf([](const StampRule& stamp) { return stamp.name == "photo"; });

  withPictureOf(share, [=](const QByteArray& png) {
    done();
    if (png.isEmpty()) return;
    const auto missing = std::make_shared<qsizetype>(std::ranges::count(stamps, true, &StampRule::isConfirmed));
    for (const StampRule& stamp : stamps)
      stamp.send(share, png, [=, counts = stamp.isConfirmed && !isOffline](bool sent) {
        if (sent && counts && --*missing == 0) posted();
      });
  });
}
