#include "sharing/community/records/community_folder.h"

#include <QUuid>

#include "services/app.h"
#include "services/network/network.h"
#include "services/settings.h"
#include "sharing/community/records/cloudkit_sharing.h"
#include "sharing/community/records/pictures.h"
#include "sharing/community/screens/community_cover.h"
#include "sharing/community/screens/community_look.h"

using namespace community;

QuilloraCommunityFolder::QuilloraCommunityFolder() : QuilloraFolder({{"title", tr("Community")}}) { setUserRecordID(); }

QuilloraCommunityFolder& QuilloraCommunityFolder::getCommunityFolder() {
  return app().shared<QuilloraCommunityFolder>();
}

// --- The user -------------------------------------------------------------------------------------------------------

void QuilloraCommunityFolder::setUserRecordID(Completion done) {
  if (!userRecordName_.isEmpty()) {
    if (done) done({});
    return;
  }
  database_.fetchUserRecordID(this, [this, done](QString name, Failure failure) {
    if (failure || !userRecordName_.isEmpty()) return done ? done(failure) : void();
    userRecordName_ = name;
    database_.fetch(this, "Settings", "settings", {}, [this, done](Record settings, Failure failure) {
      if (!failure) popularVotes = settings.integer("popularVotes");
      if (done) done({});
    });
    fetchUserRecordNamed(name);
    requestUserRecordUpdate();
  });
}

Viewer QuilloraCommunityFolder::viewer() const {
  return {userRecordName_, moderator_, getAllMyVotes(), popularVotes, Record::now()};
}

// --- The listing ----------------------------------------------------------------------------------------------------

std::optional<RecordQuery> QuilloraCommunityFolder::getPredicateFromType(QueryType type) const {
  return community::getPredicateFromType(type, viewer());
}

DrawingEntries QuilloraCommunityFolder::folderDescriptorStartingFromIndex(int index) const {
  const Records& posts = currentFilterRecords();
  if (index > posts.size()) qWarning("Image count is %d, index is %d", int(posts.size()), index);
  DrawingEntries entries;
  for (const Record& post : posts.mid(index)) {
    const QSize size = sizeOf(post);
    entries << DrawingEntry{
        .path = post.id, .size = size, .block = [size] { return getAdjustedFillerImageForSize(size); }};
  }
  return entries;
}

// --- Records --------------------------------------------------------------------------------------------------------

std::optional<Record> QuilloraCommunityFolder::getRecordFromID(const QString& post) const {
  const auto found = recordsCacheForEntry_.find(post);
  return found == recordsCacheForEntry_.end() ? std::nullopt : std::optional(*found);
}

std::optional<Record> QuilloraCommunityFolder::getUserRecordFromID(const QString& user) const {
  const auto found = recordsCacheForUser_.find(user);
  return found == recordsCacheForUser_.end() ? std::nullopt : std::optional(*found);
}

void QuilloraCommunityFolder::remember(const Record& record) {
  (record.type == "Users" ? recordsCacheForUser_ : recordsCacheForEntry_)[record.id] = record;
  performWatchOnrecord(record.id);
}

void QuilloraCommunityFolder::forgetEarlierPosts() {
  constexpr qsizetype kMostRemembered = 2000;
  if (recordsCacheForEntry_.size() > kMostRemembered) recordsCacheForEntry_.clear();
}

void QuilloraCommunityFolder::updateRecordCache(const QString& type, const QString& name, const QStringList& keys,
                                                Completion done) {
  auto attempt = [=, this](Completion ended) {
    database_.fetch(this, type, name, keys, [=, this](Record record, Failure failure) {
      if (!failure) remember(record);
      ended(failure);
    });
  };
  withRetries(this, attempt, std::move(done));
}

void QuilloraCommunityFolder::addWatchOnRecord(const QString& record, Object* target, const char* name,
                                               std::function<void()> call) {
  watchList_.connect(target, name, [record, call = std::move(call)](const QString& changed) {
    if (changed == record) call();
  });
}

void QuilloraCommunityFolder::fetchUserRecordNamed(const QString& name, Object* owner, UserHandler handler) {
  if (auto known = getUserRecordFromID(name); known && handler)
    loop().after(0, owner, nullptr, [=] { handler(*known); });
  database_.fetch(this, "Users", name, {}, [=, this, alive = Weak<Object>(owner)](Record user, Failure failure) {
    if (failure)
      return qWarning("Retrieving CKRecord for  Record ID [%s] failed : %s", qPrintable(name), failure->text.c_str());
    remember(user);
    if (handler && alive) handler(user);
  });
}

void QuilloraCommunityFolder::fetchUserRecord(const Record& post, Object* owner, UserHandler handler) {
  if (post.has("user")) return fetchUserRecordNamed(post.text("user"), owner, std::move(handler));
  qWarning("Error : invalid user reference for image record %s", qPrintable(post.id));
}

void QuilloraCommunityFolder::queryAllRecordsFromUser(const QString& name, Object* owner,
                                                      RecordDatabase::Answer<Records> answer) {
  const RecordQuery query = postsOfUser(name, false, viewer());
  qCDebug(communityLog, "Launch all posts of %s", qPrintable(name));
  database_.queryAll(this, query, [=, this, alive = Weak<Object>(owner)](Records posts, Failure failure) {
    logFailure("error--------", failure);
    for (const Record& post : posts) remember(post);
    if (alive) answer(posts, failure);
  });
}

void QuilloraCommunityFolder::queryVisibleRecordsFromUser(const QString& name, const std::optional<RecordQuery>& page,
                                                          Object* owner, RecordDatabase::Answer<RecordPage> answer) {
  const RecordQuery query = page.value_or(postsOfUser(name, true, viewer()));
  const bool isFirst = !page;
  database_.query(this, query, [=, this, alive = Weak<Object>(owner)](RecordPage posts, Failure failure) {
    logFailure("error--------", failure);
    for (const Record& post : posts.records) remember(post);
    const auto user = getUserRecordFromID(name);
    const bool isAll = !failure && isFirst && !posts.next;
    if (isAll && user && !userRecordUpdater_->checkUserRecord(*user, posts.records)) requestUserRecordUpdate(name);
    if (alive) answer(posts, failure);
  });
}

// --- Pictures -------------------------------------------------------------------------------------------------------

void QuilloraCommunityFolder::fetchRecordsImages(const Records& posts, Object* owner, ImageHandler handler) {
  QStringList names;
  for (const Record& post : posts) names << post.id;
  imageManager_->fetchImagesWith(names, CloudkitImageVersion::Thumbnail, owner, std::move(handler));
}

void QuilloraCommunityFolder::fetchImageWith(const QString& post, bool asPreview, Object* owner, ImageHandler handler) {
  imageManager_->fetchImageWith(post, asPreview ? CloudkitImageVersion::Preview : CloudkitImageVersion::FullSize, owner,
                                std::move(handler));
}

QImage QuilloraCommunityFolder::getImageForDrawing(const QString& post) const {
  const QImage image = imageManager_->getCachedImageFor(post);
  return image.isNull() ? getFillerImageForDrawing(post) : image;
}

QImage QuilloraCommunityFolder::getFillerImageForDrawing(const QString& post) const {
  return getAdjustedFillerImageForSize(sizeOf(getRecordFromID(post).value_or(Record())));
}

QString QuilloraCommunityFolder::saveImageToTempDirectory(const QImage& image) {
  const QString file = app().files.scratch() + "/Image-temp_" + QUuid::createUuid().toString(QUuid::WithoutBraces);
  return image.save(file, "png") ? file : QString();
}

void QuilloraCommunityFolder::connectedToInternet(bool showAlert, Object* owner,
                                                  std::function<void(bool connected)> answer) {
  constexpr double kTimeout = 5;  // seconds
  if (!settings().isSet("community/network_check")) return answer(true);
  network().send({.address = settings().address("community/network_check"), .method = "HEAD", .timeout = kTimeout},
                 [=, alive = Weak<Object>(owner)](const HttpReply& reply) {
                   const bool connected = !reply.error && reply.status == 200;
                   if (!connected && showAlert) tellFailure(recordError(RecordError::NetworkUnavailable));
                   if (alive) answer(connected);
                 });
}

// --- Imports, reports, deletions ------------------------------------------------------------------------------------

void QuilloraCommunityFolder::increaseDownloadCountForImageRecord(const QString& post) {
  auto count = [](Record& record) { record.set("downloadCount", record.integer("downloadCount") + 1); };
  auto counted = [](Record record, Failure failure) {
    logFailure("error--------", failure);
    if (!failure) qCDebug(communityLog, "Increase vote on %s", qPrintable(record.id));
  };
  database_.update(this, "Images", post, count, counted, Retry::UnlessAnswerLost);
}

void QuilloraCommunityFolder::reportRecordWithName(const QString& name, const QString& reason, Completion done) {
  if (!done) done = [](Failure failure) { logFailure("error--------", failure); };
  setUserRecordID([=, this](Failure failure) {
    const auto user = getUserRecordFromID(userRecordName_), post = getRecordFromID(name);
    const bool ignored = getAsInteger("userFlags", user) & QuilloraCommunityUserFlagReportsIgnored;
    const bool liked = post && likesOf(*post) >= kLikesThatProtect;
    if (failure || ignored || liked || name.isEmpty())
      done(failure);
    else
      reportImageManager_->reportRecord(name, reason, userRecordName_, done);
  });
}

void QuilloraCommunityFolder::deleteRecordWithName(const QString& post, Object* owner, Completion done) {
  withRetries(
      this, [=, this](Completion ended) { database_.remove(this, "Images", post, ended); },
      [=, this, alive = Weak<Object>(owner)](Failure failure) {
        if (failure) {
          qWarning("Error : %s updating %s", failure->text.c_str(), qPrintable(post));
        } else {
          qCDebug(communityLog, "Deleted --------%s", qPrintable(post));
          recordsCacheForEntry_.remove(post);
          listing_->forget(post);
          imageManager_->removeImagefromCache(post);
          CloudkitSharing::postWasDeleted(post);
          requestUserRecordUpdate();
        }
        if (alive) done(failure);
      });
}

// --- Repair ---------------------------------------------------------------------------------------------------------

void QuilloraCommunityFolder::requestRepairOn(const QString& post) {
  const auto known = getRecordFromID(post);
  if (!known || known->text("user") == userRecordName_) imageRecordUpdater_->addRecordToRepairList(post);
}

void QuilloraCommunityFolder::requestUserRecordUpdate(const QString& user) {
  userRecordUpdater_->addRecordToRepairList(user.isEmpty() ? userRecordName_ : user);
}

void QuilloraCommunityFolder::userRecordWasupdated(const Record& user) {
  if (user.id == userRecordName_) app().defaults.set(kUserFlagsKey, user.integer("userFlags"));
  remember(user);
}

void QuilloraCommunityFolder::updateMissingFieldsReccords(const Records& posts) {
  for (Record post : posts) {
    if (!fillMissingFields(post)) continue;
    database_.save(this, post, [this](Record stored, Failure failure) {
      if (failure)
        logFailure("updateMissingFieldsReccords : ", failure);
      else
        remember(stored);
    });
  }
}

// --- The cover ------------------------------------------------------------------------------------------------------

Ref<View> QuilloraCommunityFolder::visual() { return make<CommunityCover>(*this); }

QImage QuilloraCommunityFolder::backgroundImage() const { return getEmptyImageWithSize({256, 256}, kGround); }

void QuilloraCommunityFolder::setInfoViewsVisible(bool visible, bool animated) {
  infoViewsVisible_ = visible;
  infoViewsShouldShow(visible, animated);
}

void QuilloraCommunityFolder::hideNewBagde() {
  app().defaults.set(kHideNewBadgeKey, true);
  newBadgeShouldHide();
}

void QuilloraCommunityFolder::preloadItemForAnimation(Object* owner, std::function<void(const QImage&)> show) {
  auto coverImageRequestResult = [=, this](const CloudkitImage& result) {
    if (result.record == coverRecordName_ && !result.image.isNull()) show(result.image);
  };
  coverImageRequestResult({imageManager_->getCachedImageFor(coverRecordName_), coverRecordName_});
  const auto featured = community::getPredicateFromType(QueryType::Featured, {});
  database_.query(owner, *featured, [=, this](RecordPage page, Failure) {
    const Records posts = CommunityListing::fromFirstLandscape(page.records);
    if (posts.isEmpty()) return;
    coverRecordName_ = posts.first().id;
    featuredCount_ = int(posts.size());
    fetchImageWith(coverRecordName_, false, owner, coverImageRequestResult);
    fetchRecordsImages(posts, nullptr, {});  // for the first opening
  });
}

DrawingEntry QuilloraCommunityFolder::setDescriptorForCoverImage() const {
  const QImage picture = imageManager_->getCachedImageFor(coverRecordName_);
  return {.path = coverRecordName_, .size = picture.size(), .block = [picture] { return picture; }};
}
