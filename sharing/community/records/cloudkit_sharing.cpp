#include "sharing/community/records/cloudkit_sharing.h"

#include "document/cloud/any_drive.h"
#include "document/drawing/quillora_document.h"
#include "document/drawing_host.h"
#include "document/store/quillora_file_manager.h"
#include "services/app.h"
#include "sharing/community/records/helper_base.h"
#include "sharing/community/records/pictures.h"
#include "sharing/contest/contest_server.h"

using namespace community;

namespace {

constexpr int kFewestStrokes = 16, kFewestStrokesOnPhoto = 24;

struct EarlierPosts : Object {
  EarlierPosts();
  QString nextFileName, lastFileName, lastId;
  // A post whose answer was lost may be stored or not. Before the same picture is posted again, it is removed.
  QByteArray unconfirmedPicture;
  QString unconfirmedId;
};
EarlierPosts& earlier() { return app().shared<EarlierPosts>(); }

// The drawing keeps its name until it is moved or deleted; then another one may get that name.
EarlierPosts::EarlierPosts() {
  app().files.moved.connect(this, "follow", [this](const QString& from, const QString& to) {
    if (lastFileName == from || lastFileName.startsWith(from + '/')) lastFileName = to + lastFileName.mid(from.size());
  });
  app().notices.observe(kCommonFileManagerRefreshNotification, this, "forget", [this](const Notice&) {
    const auto onCanvas = QuilloraDocument::currentDocument();  // maybe not saved yet
    const bool isThere = (onCanvas && onCanvas->fileURL() == lastFileName) || existsOnAnyDrive(lastFileName);
    if (!isThere) lastFileName.clear();
  });
}

std::optional<CloudkitSharing::Facts> factsOf(const QString& package) {
  if (package.isEmpty()) {
    if (!QuilloraDocument::currentDocument()) return CloudkitSharing::Facts{};
    const DrawingState& state = drawingOnCanvas();
    return {{state.strockCount + state.stackedEvents, state.isUsingImportedPhoto, state.communityParentImageID}};
  }
  QVariantMap properties = QuilloraFileManager::propertiesAtPath(package);
  if (properties.isEmpty()) return {};
  return {{properties["DocumentStrokeCounter"].toLongLong(), properties["QuilloraDocumentIsUsingPhotoImport"].toBool(),
           properties["CommunityParent"].toMap()["CommunityParentImageID"].toString()}};
}

bool isLandscape(const QImage& image) { return image.width() > image.height(); }

QMap<QString, QByteArray> picturesOf(const QImage& image) {
  QMap<QString, QByteArray> files{{"file", jpegOf(image, 60)},
                                  {"preview", createReduceVersionOf(image, 1024, 40)},
                                  {"thumbnail", createReduceVersionOf(image, isLandscape(image) ? 306 : 230, 40)}};
  files.removeIf([](const auto& file) { return file.value().isEmpty(); });
  return files;
}

}  // namespace

void CloudkitSharing::setFilename(const QString& name) { earlier().nextFileName = name; }

void CloudkitSharing::postWasDeleted(const QString& post) {
  if (post == earlier().lastId) earlier().lastFileName.clear();
}

QString CloudkitSharing::getCKErrorMessage(const Failure& failure) {
  if (!failure) return {};
  if (failure->domain != kRecordErrorDomain) return QString::fromStdString(failure->text);
  switch (RecordError(failure->code)) {
    case RecordError::Internal:
      return tr("CloudKit encountered an error.\nPlease try again later");
    case RecordError::PartialFailure:
      return tr("Image posted but with maybe a few errors.");
    case RecordError::NetworkUnavailable:
      return tr("No network available.\nPlease connect first.");
    case RecordError::ServiceUnavailable:
      return tr("Service unavailable.\nPlease try again later");
    case RecordError::NotAuthenticated:
      return tr("You are not authenticated in iCloud.\nPlease login first.");
    case RecordError::ShutOut:
      return tr("You are shut out of this community.\nAsk its moderators why.");
    case RecordError::UnknownMember:
      return tr("The server doesn't know you.\nCheck your name and the community's in settings.ini.");
    case RecordError::UnknownServer:
      return tr("There is no such server.\nCheck its name in settings.ini.");
    case RecordError::UnknownAuthority:
      return tr("The server can't prove who it is.\nAsk for its certificate and name it in settings.ini.");
    case RecordError::NoCertificate:
      return tr("The server's certificate wasn't found.\nCheck its place in settings.ini.");
    case RecordError::ServerFull:
      return tr("The community's server is full.\nPlease try again in a minute.");
    case RecordError::Refused:
      return tr("The community's server refuses you:\n%1").arg(QString::fromStdString(failure->text));
    case RecordError::NoPermission:
      return tr("The community doesn't allow you to do this.");
    case RecordError::UnknownRecord:
      return tr("This drawing isn't available any more.");
    case RecordError::AssetNotFound:
    case RecordError::AssetModified:
      return tr("The upload to iCloud failed.\nPlease try again later.");
    case RecordError::IncompatibleVersion:
      return tr("App is too old.\nPlease update to a more recent.");
    default:
      return tr("Network error.\nPlease try again later");
  }
}

void CloudkitSharing::shareImageOnCloudkit(const QImage& image, const QString& url, const QString& email,
                                           const QString& name, const QString& title) {
  sharedImage_ = image;
  sharedURL_ = url;
  authEmail_ = email;
  authName_ = name;
  imageName_ = title;
  fileName_ = std::exchange(earlier().nextFileName, {});
  facts_ = factsOf(url);
  contest::albumName(this, [this](QString album) {
    albumID_ = album;
    checkPermission();
  });
}

void CloudkitSharing::checkPermission() {
  contest::canPost(this, [this](bool may) {
    if (!may) return delegate->cloudkitSharingDidFail(*this, tr("You cannot post this image."));
    if (!isImageNewShare())
      return delegate->cloudkitSharingDidFail(*this, tr("You already posted this, maybe try another ?"));
    iCloudUserIDWithCompletionHandler([this](const Record& user) { uploadImage(user); });
  });
}

bool CloudkitSharing::isImageNewShare() const {
  if (!fileName_.isEmpty() && fileName_ == earlier().lastFileName) return false;
  earlier().lastFileName = fileName_;
  return true;
}

void CloudkitSharing::resetpreviousImageSharedAfterFailure() const { earlier().lastFileName.clear(); }

void CloudkitSharing::iCloudUserIDWithCompletionHandler(std::function<void(const Record& user)> completion) {
  auto failed = [this](const Failure& failure) {
    logFailure("error: ", failure);
    fail(getCKErrorMessage(failure));
  };
  database_.fetchUserRecordID(this, [=, this](QString name, Failure failure) {
    if (failure) return failed(failure);
    qCDebug(communityLog, "User Record ID: <%s>", qPrintable(name));
    database_.fetch(this, "Users", name, {},
                    [=](Record user, Failure failure) { failure ? failed(failure) : completion(user); });
  });
}

void CloudkitSharing::uploadImage(const Record& user) {
  auto files = std::make_shared<QMap<QString, QByteArray>>();
  loop().work(
      Priority::Normal, [files, image = sharedImage_] { *files = picturesOf(image); },
      [this, alive = Weak<Object>(this), files, user] {
        if (!alive) return;
        if (!files->contains("file")) {
          qWarning("Cannot get photo file data");
          return fail(tr("Image is missing!"));
        }
        post_ = Record::create("Images");
        post_.newAssets = *files;
        describe(user);
        if (files->value("file") == earlier().unconfirmedPicture)
          removeUnconfirmed();
        else
          save();
      });
}

void CloudkitSharing::removeUnconfirmed() {
  withRetries(
      this, [this](Completion ended) { database_.remove(this, "Images", earlier().unconfirmedId, ended); },
      [this](Failure failure) { failure ? fail(getCKErrorMessage(failure)) : save(); });
}

void CloudkitSharing::describe(const Record& user) {
  const qint64 flags = user.integer("userFlags");
  const bool tooEmpty = facts_ && facts_->strokes < (facts_->usesPhoto ? kFewestStrokesOnPhoto : kFewestStrokes);
  if (facts_) qCDebug(communityLog, "Current stroke count : %lld (%s)", facts_->strokes, qPrintable(sharedURL_));
  const HiddenValue hidden = tooEmpty || (flags & QuilloraCommunityUserFlagBanned) ? kHidden
                             : flags & QuilloraCommunityUserFlagRestricted         ? kNotPopular
                                                                                   : kShown;
  post_.set("createdAt", Record::now());
  post_.set("user", user.id);
  post_.set("reported", 0);
  post_.set("hidden", int(hidden));
  post_.set("importPhoto", tooEmpty);
  if (flags & QuilloraCommunityUserFlagPro) post_.set("featured", int(kByPro));
  post_.set("parentDrawing", facts_ ? facts_->parent : QString());
  post_.set("postBuildVersion", app().bundle.info("CFBundleVersion").toString());
  post_.set("albumID", albumID_);
  post_.set("appID", "2");
  post_.set("email", escaped(authEmail_));
  post_.set("name", escaped(authName_));
  post_.set("title", escaped(imageName_));
  post_.set("landscape", isLandscape(sharedImage_) ? "1" : "0");
  post_.set("width", QString::number(sharedImage_.width()));
  post_.set("height", QString::number(sharedImage_.height()));
  if (!tooEmpty) return;
  delegate->cloudkitSharingWarning(*this, tr("Please note that in the community we do not display drawings that are "
                                             "mostly empty or consist of an imported image."));
}

void CloudkitSharing::save() {
  earlier().unconfirmedPicture = post_.newAssets["file"];
  earlier().unconfirmedId = post_.id;
  withRetries(
      this, [this](Completion ended) { database_.save(this, post_, [ended](Record, Failure f) { ended(f); }); },
      [this](Failure failure) { addPhotoRecord(failure); });
}

// The post is stored: the contest hears of it.
void CloudkitSharing::addPhotoRecord(const Failure& failure) {
  logFailure("error: ", failure);
  if (failure) return fail(getCKErrorMessage(failure));
  const contest::Post post{.albumID = albumID_,
                           .photoID = post_.id,
                           .contentURL = "[thumbnail URLString]",
                           .title = imageName_,
                           .landscape = isLandscape(sharedImage_)};
  const contest::CloudDetails details{post_.text("user"), authEmail_, authName_, sharedImage_.size()};
  contest::cloudPostWithAlbumID(post, details, this, [this](int id) {
    if (id == -1) {  // the user is told that it failed, so it mustn't stay
      return database_.remove(this, "Images", post_.id,
                              [this](Failure) { fail(tr("Failed to post image.\nPlease try again later.")); });
    }
    earlier().unconfirmedPicture.clear();
    earlier().lastId = post_.id;
    app().defaults.set("DrawingPimmContestPostExpirationDate", Record::now() / 1000 + 60);
    delegate->cloudkitSharingDidSucceed(*this, id);
  });
}

void CloudkitSharing::fail(const QString& message) {
  resetpreviousImageSharedAfterFailure();
  delegate->cloudkitSharingDidFail(*this, message);
}
