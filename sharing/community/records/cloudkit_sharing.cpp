#include "sharing/community/records/cloudkit_sharing.h"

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

struct EarlierPosts {
  QString nextFileName, lastFileName;
  // A post whose answer was lost may be stored or not. The same picture gets the same record name again.
  QByteArray unconfirmedPicture;
  QString unconfirmedId;
};
EarlierPosts& earlier() { return app().shared<EarlierPosts>(); }

std::optional<CloudkitSharing::Facts> factsOf(const QString& package) {
  if (package.isEmpty()) {
    auto document = QuilloraDocument::currentDocument();
    if (!document) return CloudkitSharing::Facts{};
    return {{document->strockCount + drawingHost().layers->stackedEvents(), document->isUsingImportedPhoto,
             document->communityParentImageID}};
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
    case RecordError::NoPermission:
      return tr("The community doesn't allow you to do this.");
    case RecordError::AssetNotFound:
    case RecordError::AssetModified:
      return tr("The upload to iCloud failed.\nPlease try again later.");
    case RecordError::IncompatibleVersion:
      return tr("App is too old.\nPlease update to a more recent.");
    default:
      return tr("Network error.\nPlease try again later");
  }
}

void CloudkitSharing::shareImageOnCloudkit(const QImage& image, const QString& package, const QString& email,
                                           const QString& name, const QString& title) {
  image_ = image;
  package_ = package;
  email_ = email;
  name_ = name;
  title_ = title;
  fileName_ = std::exchange(earlier().nextFileName, {});
  facts_ = factsOf(package);
  contest::albumName(this, [this](QString album) {
    albumID_ = album;
    checkPermission();
  });
}

void CloudkitSharing::checkPermission() {
  contest::canPost(this, [this](bool may) {
    if (!may) return delegate->cloudkitSharingDidFail(*this, tr("You cannot post this image."));
    if (!fileName_.isEmpty() && fileName_ == earlier().lastFileName)
      return delegate->cloudkitSharingDidFail(*this, tr("You already posted this, maybe try another ?"));
    earlier().lastFileName = fileName_;
    fetchUser();
  });
}

void CloudkitSharing::fetchUser() {
  database_.fetchUserRecordID(this, [this](QString name, Failure failure) {
    logFailure("error: ", failure);
    if (failure) return fail(getCKErrorMessage(failure));
    database_.fetch(this, "Users", name, {}, [this](Record user, Failure failure) {
      if (failure)
        fail(getCKErrorMessage(failure));
      else
        saveImages(user);
    });
  });
}

void CloudkitSharing::saveImages(const Record& user) {
  auto files = std::make_shared<QMap<QString, QByteArray>>();
  loop().work(
      Priority::Normal, [files, image = image_] { *files = picturesOf(image); },
      [this, alive = Weak<Object>(this), files, user] {
        if (!alive) return;
        if (!files->contains("file")) return fail(tr("Image is missing!"));
        bool again = files->value("file") == earlier().unconfirmedPicture;
        post_ = Record::create("Images", again ? earlier().unconfirmedId : QString());
        post_.newAssets = *files;
        describe(user);
        save();
      });
}

void CloudkitSharing::describe(const Record& user) {
  qint64 flags = user.integer("userFlags");
  bool tooEmpty = facts_ && facts_->strokes < (facts_->usesPhoto ? kFewestStrokesOnPhoto : kFewestStrokes);
  HiddenValue hidden = tooEmpty || (flags & QuilloraCommunityUserFlagBanned) ? kHidden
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
  post_.set("email", escaped(email_));
  post_.set("name", escaped(name_));
  post_.set("title", escaped(title_));
  post_.set("landscape", isLandscape(image_) ? "1" : "0");
  post_.set("width", QString::number(image_.width()));
  post_.set("height", QString::number(image_.height()));
  if (!tooEmpty) return;
  delegate->cloudkitSharingWarning(*this, tr("Please note that in the community we do not display drawings that are "
                                             "mostly empty or consist of an imported image."));
}

void CloudkitSharing::save() {
  earlier().unconfirmedPicture = post_.newAssets["file"];
  earlier().unconfirmedId = post_.id;
  withRetries(
      this, [this](Completion ended) { database_.save(this, post_, [ended](Record, Failure f) { ended(f); }); },
      [this](Failure failure) {
        logFailure("error: ", failure);
        if (failure)
          fail(getCKErrorMessage(failure));
        else
          registerWithContest();
      });
}

void CloudkitSharing::registerWithContest() {
  contest::Post post{.albumID = albumID_,
                     .photoID = post_.id,
                     .contentURL = "[thumbnail URLString]",
                     .title = title_,
                     .landscape = isLandscape(image_)};
  contest::cloudPostWithAlbumID(post, {post_.text("user"), email_, name_, image_.size()}, this, [this](int id) {
    if (id == -1) {  // the user is told that it failed, so it mustn't stay
      return database_.remove(this, "Images", post_.id,
                              [this](Failure) { fail(tr("Failed to post image.\nPlease try again later.")); });
    }
    earlier().unconfirmedPicture.clear();
    app().defaults.set("DrawingPimmContestPostExpirationDate", Record::now() / 1000 + 60);
    delegate->cloudkitSharingDidSucceed(*this, id);
  });
}

void CloudkitSharing::fail(const QString& message) {
  earlier().lastFileName.clear();
  delegate->cloudkitSharingDidFail(*this, message);
}
