#include "sharing/dialogs/sending.h"

#include <QDir>

#include "document/engine_images.h"
#include "document/package/png.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/settings.h"
#include "sharing/dialogs/preparing.h"
#include "sharing/dialogs/push_offer.h"
#include "sharing/sheet/destinations.h"
#include "sharing/upload/sharers.h"

namespace {

constexpr const char* kTags = "MorvaneQuillora";
constexpr double kTimeToRead = 30;  // seconds; who has closed the window may not look at it any more

UploadDone reporting(const QuilloraSharing& sharer, Sent sent) {
  return [sent, title = sharer.title()](std::optional<Error> error) {
    if (error) tellNotSent(title, QString::fromStdString(error->text));
    sent(!error);
  };
}

template <class Item, class Sharer, class... What>
void enqueue(Sharer& sharer, Sent sent, const What&... what) {
  sharers().sharingQueue.enqueueItem(make<Item>(sharer, what..., reporting(sharer, std::move(sent))));
}

// The user may close the alert and go on.
void enqueueForDropbox(const QuilloraSharingQueueItemDropbox::Source& source, const QString& name, Sent sent) {
  const auto waiting = make<QuilloraAlertView>(sharers().dropbox.title(), tr("Please wait until export is done."));
  waiting->button(tr("OK")).show();
  const auto arrived = [waiting, sent](bool hasArrived) {
    waiting->dismiss();
    sent(hasArrived);
  };
  enqueue<QuilloraSharingQueueItemDropbox>(sharers().dropbox, arrived, source, name);
}

// The flat picture first, then the layers.
std::optional<Error> listLayerFiles(Exported& exported) {
  exported.files.clear();
  for (const QString& folder : {exported.path, QString(exported.path + "/Layers")})
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files)) exported.files << file.filePath();
  return {};
}

QString flatOrFolder(const Exported& layers) { return layers.files.size() < 3 ? layers.files.value(0) : layers.path; }

void createFolder(const Share& share, Sent sent, std::function<void(const Exported&)> use,
                  const Waiting& waiting = Waiting()) {
  const auto done = [sent, use](std::optional<Exported> layers) { layers ? use(*layers) : sent(false); };
  exportShare(share, kLayerFiles, done, waiting, listLayerFiles);
}

}  // namespace

void tellNotSent(const QString& title, const QString& text) {
  if (!app().inBackground()) return afterStroke([=] { tellError(title, text); });
  const auto letGo = [task = app().beginBackgroundTask()] { app().endBackgroundTask(task); };
  loop().after(kTimeToRead, nullptr, nullptr, letGo);
  tellError(title, text, letGo);
}

void withPictureOf(const Share& share, std::function<void(const QByteArray&)> use) {
  const auto png = std::make_shared<QByteArray>();
  const auto encode = [png](const QImage& picture) -> std::optional<Error> {
    *png = encodePng(picture.size(), bytesOf(picture));
    if (png->isEmpty()) return Error{"Sharing", 1, "Unable to create image data. Please try later."};
    return {};
  };
  withFlatPicture(
      share, [png, use](const QImage&) { use(*png); }, encode);
}

void doShareOnTumblrImage(const QByteArray& png, Sent sent) {
  const Defaults& words = app().defaults;
  const QuilloraSharingTumblr::Post post{png, words.stringForKey(kTumblrCaptionKey), words.stringForKey(kTumblrBlogKey),
                                         kTags};
  enqueue<QuilloraSharingQueueItemTumblr>(sharers().tumblr, sent, post);
}

void doShareOnFlickrImage(const QByteArray& png, Sent sent) {
  const QString title = app().defaults.stringForKey(kFlickrTitleKey);
  const QuilloraSharingFlickr::Post post{.png = png, .title = title, .tags = kTags, .isFriend = true, .isFamily = true};
  enqueue<QuilloraSharingQueueItemFlickr>(sharers().flickr, sent, post);
}

void doShareOnCloudkitImage(const QByteArray& png, Sent sent) {
  enqueue<QuilloraSharingQueueItemCloudkit>(sharers().cloudkit, sent, png, "image");
}

void sendToAccount(SocialAccount& account, const QByteArray& png, const QString& message, Sent sent) {
  enqueue<QuilloraSharingQueueItemAccount>(account, sent, png, message);
}

void sendToDropbox(const QByteArray& png, const QString& name, Sent sent) {
  enqueueForDropbox({.image = png}, name, sent);
}

QString madeWithQuillora() {
  return QString("Made with Quillora #MorvaneQuillora\n" + settings().text("sharing/product_page")).trimmed();
}

void doShareOnDropboxImage(const Share& share, Sent sent) {
  createFolder(share, sent, [sent](const Exported& layers) {
    const QString path = flatOrFolder(layers);
    enqueueForDropbox({.path = path}, QFileInfo(path).fileName(), [layers, sent](bool arrived) {
      layers.discard();
      sent(arrived);
    });
  });
}

void shareOnCloudImage(const Share& share, Sent sent) {
  const auto save = [sent](const Exported& layers) { shareFileAtURL({flatOrFolder(layers)}, sent); };
  createFolder(share, sent, save, Waiting::beforeQuestion());
}

void shareOnPhotosImage(const Share& share, Sent sent) {
  createFolder(share, sent, [sent](const Exported& layers) { writeToPhotos(layers, sent); });
}
