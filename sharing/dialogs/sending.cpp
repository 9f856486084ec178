#include "sharing/dialogs/sending.h"

#include <QDir>

#include "kit/controls/alert.h"
#include "services/app.h"
#include "services/settings.h"
#include "sharing/dialogs/preparing.h"
#include "sharing/sheet/destinations.h"
#include "sharing/upload/sharers.h"

namespace {

constexpr const char* kTags = "MorvaneQuillora";

void enqueue(const QuilloraSharing& sharer, std::function<void(UploadDone)> upload, Sent sent) {
  const auto report = [sent, title = sharer.title()](std::optional<Error> error) {
    if (error) tellError(title, QString::fromStdString(error->text));
    sent(!error);
  };
  sharers().sharingQueue.enqueueItem({std::move(upload), report});
}

// The user may close the alert and go on.
void enqueueForDropbox(std::function<void(UploadDone)> upload, Sent sent) {
  const auto waiting = make<QuilloraAlertView>(sharers().dropbox.title(), tr("Please wait until export is done."));
  waiting->button(tr("OK")).show();
  enqueue(sharers().dropbox, std::move(upload), [waiting, sent](bool arrived) {
    waiting->dismiss();
    sent(arrived);
  });
}

// The flat picture first, then the layers.
std::optional<Error> listLayerFiles(Exported& exported) {
  exported.files.clear();
  for (const QString& folder : {exported.path, QString(exported.path + "/Layers")})
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files)) exported.files << file.filePath();
  return {};
}

QString flatOrFolder(const Exported& layers) { return layers.files.size() < 3 ? layers.files.value(0) : layers.path; }

void createFolder(const Share& share, Sent sent, std::function<void(const Exported&)> use) {
  const auto done = [sent, use](std::optional<Exported> layers) { layers ? use(*layers) : sent(false); };
  exportShare(share, kLayerFiles, done, Waiting(), listLayerFiles);
}

}  // namespace

void withPictureOf(const Share& share, std::function<void(const QByteArray&)> use) {
  const auto png = std::make_shared<QByteArray>();
  const auto read = [png](Exported& exported) -> std::optional<Error> {
    QFile file(exported.path);
    if (file.open(QIODevice::ReadOnly)) *png = file.readAll();
    if (png->isEmpty()) return Error{"Sharing", 1, "Unable to create image data. Please try later."};
    return {};
  };
  const auto done = [png, use](std::optional<Exported> exported) {
    if (exported) exported->discard();
    use(*png);
  };
  exportShare(share, kFlatPng, done, Waiting(), read);
}

void doShareOnTumblrImage(const QByteArray& png, Sent sent) {
  const Defaults& words = app().defaults;
  const QuilloraSharingTumblr::Post post{png, words.stringForKey(kTumblrCaptionKey), words.stringForKey(kTumblrBlogKey),
                                         kTags};
  enqueue(
      sharers().tumblr, [post](UploadDone done) { sharers().tumblr.postImage(post, done); }, sent);
}

void doShareOnFlickrImage(const QByteArray& png, Sent sent) {
  const QString title = app().defaults.stringForKey(kFlickrTitleKey);
  const QuilloraSharingFlickr::Post post{.png = png, .title = title, .tags = kTags, .isFriend = true, .isFamily = true};
  enqueue(
      sharers().flickr, [post](UploadDone done) { sharers().flickr.postImage(post, done); }, sent);
}

void doShareOnCloudkitImage(const QByteArray& png, Sent sent) {
  enqueue(
      sharers().picasa, [png](UploadDone done) { sharers().picasa.uploadImage(png, "image", done); }, sent);
}

void sendToAccount(SocialAccount& account, const QByteArray& png, const QString& message, Sent sent) {
  enqueue(
      account, [&account, png, message](UploadDone done) { account.post(png, message, done); }, sent);
}

void sendToDropbox(const QByteArray& png, const QString& name, Sent sent) {
  enqueueForDropbox([png, name](UploadDone done) { sharers().dropbox.uploadImage(png, name, done); }, sent);
}

QString madeWithQuillora() {
  return QString("Made with Quillora #MorvaneQuillora\n" + settings().text("sharing/product_page")).trimmed();
}

void doShareOnDropboxImage(const Share& share, Sent sent) {
  createFolder(share, sent, [sent](const Exported& layers) {
    const auto upload = [path = flatOrFolder(layers)](UploadDone done) {
      sharers().dropbox.uploadFileAtPath(path, QFileInfo(path).fileName(), done);
    };
    enqueueForDropbox(upload, [layers, sent](bool arrived) {
      layers.discard();
      sent(arrived);
    });
  });
}

void shareOnCloudImage(const Share& share, Sent sent) {
  createFolder(share, sent, [sent](const Exported& layers) { shareFileAtURL({flatOrFolder(layers)}, sent); });
}

void shareOnPhotosImage(const Share& share, Sent sent) {
  createFolder(share, sent, [sent](const Exported& layers) { writeToPhotos(layers, sent); });
}
