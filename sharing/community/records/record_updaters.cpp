#include "sharing/community/records/record_updaters.h"

#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/records/pictures.h"

using namespace community;

namespace {

using Is = RecordQuery::Is;

constexpr double kTick = 60;  // seconds
constexpr int kMostFailures = 5;
constexpr int kHiddenPostsThatRestrict = 3;

qsizetype countOf(const Records& posts, const char* key, qint64 value) {
  return std::ranges::count_if(posts, [&](const Record& post) { return post.integer(key) == value; });
}

qint64 badgesEarned(const Records& posts) {
  return (countOf(posts, "featured", kByModerators) ? QuilloraCommunityUserFlagFeaturedBadgeShown : 0) |
         (countOf(posts, "inspiring", 1) ? QuilloraCommunityUserFlagInspiringBadgeShown : 0);
}

bool isOftenHidden(const Records& posts) { return countOf(posts, "hidden", kHidden) >= kHiddenPostsThatRestrict; }

qint64 flagsAfter(qint64 flags, const Records& posts) {
  flags |= badgesEarned(posts);
  if (isOftenHidden(posts) && !(flags & QuilloraCommunityUserFlagRestricted)) {
    flags &= ~qint64(QuilloraCommunityUserFlagFeaturedBadgeShown | QuilloraCommunityUserFlagPro);
    flags |= QuilloraCommunityUserFlagRestricted;
  }
  return flags;
}

void setIfOther(Record& record, const char* key, qint64 value) {
  if (!record.has(key) || record.integer(key) != value) record.set(key, value);
}

void followFlags(Record& post, qint64 flags, bool oftenHidden) {
  qint64 featured = oftenHidden ? kNotFeatured : post.integer("featured");
  bool pro = flags & QuilloraCommunityUserFlagPro;
  if (featured != kByModerators) featured = pro ? kByPro : kNotFeatured;
  if (featured != post.integer("featured")) post.set("featured", featured);
  if (oftenHidden && post.integer("hidden") == kShown) post.set("hidden", kNotPopular);
}

void scan(QuilloraCommunityFolder& folder, const RecordQuery& query, std::function<void(const Records&)> take) {
  withRetries(&folder, [=, &folder](Completion ended) {
    RecordDatabase::shared().query(&folder, query, [=, &folder](RecordPage page, Failure failure) {
      logFailure("queryAllRecordsForUpdate : ", failure);
      take(page.records);
      if (page.next) scan(folder, *page.next, take);
      ended(failure);
    });
  });
}

void repairPostersWith(QuilloraCommunityFolder& folder, const char* key, int posts) {
  auto counts = std::make_shared<QHash<QString, int>>();
  scan(folder, {.type = "Images", .conditions = {{key, Is::Equal, 1}}, .keys = {"user"}},
       [&folder, counts, posts](const Records& page) {
         for (const Record& post : page)
           if (++(*counts)[post.text("user")] == posts) folder.requestUserRecordUpdate(post.text("user"));
       });
}

}  // namespace

void CloudKitRecordUpdaterBase::addRecordToRepairList(const QString& name) {
  if (!name.isEmpty() && !waiting_.contains(name)) waiting_ << name;
  repairRecordsInQueue();
}

void CloudKitRecordUpdaterBase::repairRecordsInQueue() {
  if (repairing_ || waiting_.isEmpty()) return;
  repairing_ = true;
  QString name = waiting_.takeFirst();
  repairRecords(name, [this, name](Failure failure) {
    repairing_ = false;
    if (failure) qWarning("Error : %s updating %s", failure->text.c_str(), qPrintable(name));
    bool hopeless = is(failure, RecordError::UnknownRecord) || is(failure, RecordError::NoPermission) ||
                    is(failure, RecordError::AssetNotFound);
    if (failure && !hopeless && ++failures_[name] < kMostFailures) {
      if (!waiting_.contains(name)) waiting_ << name;
      return loop().after(kTick, this, "tick", [this] { repairRecordsInQueue(); });
    }
    failures_.remove(name);
    repairRecordsInQueue();
  });
}

bool CloudKitUserRecordUpdater::checkUserRecord(const Record& user, const Records& posts) const {
  Totals totals = totalsOf(posts);
  bool missesBadge = user.id == folder_.userRecordName() && (badgesEarned(posts) & ~user.integer("userFlags"));
  return user.integer("postCount") == totals.posts && user.integer("likeCount") == totals.likes && !missesBadge;
}

void CloudKitUserRecordUpdater::repairRecords(const QString& name, Completion done) {
  folder_.queryAllRecordsFromUser(name, false, this, [=, this](Records posts, Failure failure) {
    if (failure) return done(failure);
    database_.count(
        this, {.type = "Votes", .conditions = {{"user", Is::Equal, name}}},
        [=, this](qint64 likes, Failure failure) { failure ? done(failure) : store(name, posts, likes, done); });
  });
}

void CloudKitUserRecordUpdater::store(const QString& name, const Records& posts, qint64 likesGiven, Completion done) {
  bool isSelf = name == folder_.userRecordName();
  auto recount = [=](Record& user) {
    Totals totals = totalsOf(posts);
    setIfOther(user, "postCount", totals.posts);
    setIfOther(user, "likeCount", totals.likes);
    setIfOther(user, "voteCount", likesGiven);
    if (!isSelf) return;
    if (badgesEarned(posts) & ~user.integer("userFlags")) app().defaults.set(kShowFeatureBadgeKey, true);
    setIfOther(user, "userFlags", flagsAfter(user.integer("userFlags"), posts));
  };
  database_.update(this, "Users", name, recount, [=, this](Record user, Failure failure) {
    if (failure) return done(failure);
    folder_.remember(user);
    if (isSelf) {
      app().defaults.set(kUserFlagsKey, user.integer("userFlags"));
      bool oftenHidden = isOftenHidden(posts);
      for (Record post : posts) {
        followFlags(post, user.integer("userFlags"), oftenHidden);
        if (post.hasChanges()) database_.save(this, post);
      }
    }
    done({});
  });
}

void CloudkitImageRecordUpdater::repairRecords(const QString& name, Completion done) {
  auto known = folder_.post(name);
  if (known && known->text("user") != folder_.userRecordName()) return done({});
  database_.fetch(this, "Images", name, {"user", "file"}, [this, done](Record post, Failure failure) {
    if (failure || post.text("user") != folder_.userRecordName()) return done(failure);
    database_.fetchAssets(this, {post.text("file")}, [=, this](QMap<QString, QByteArray> assets, Failure failure) {
      if (failure)
        done(failure);
      else
        rebuild(post, assets.value(post.text("file")), done);
    });
  });
}

void CloudkitImageRecordUpdater::rebuild(Record record, const QByteArray& file, Completion done) {
  auto post = std::make_shared<Record>(std::move(record));
  auto job = [post, file] {
    QImage image = decodePicture(file);
    if (image.isNull()) return;
    post->set("width", QString::number(image.width()));
    post->set("height", QString::number(image.height()));
    post->setAsset("preview", createReduceVersionOf(image, 1024, 40));
    post->setAsset("thumbnail", createReduceVersionOf(image, 512, 30));
  };
  loop().work(Priority::Low, job, [this, alive = Weak<Object>(this), post, done] {
    if (!alive) return;
    if (!post->hasChanges()) return done(recordError(RecordError::AssetNotFound, "The picture is missing."));
    post->set("updateBuildVersion", app().bundle.info("CFBundleVersion").toString());
    database_.save(this, *post, [this, done](Record stored, Failure failure) {
      if (!failure) folder_.remember(stored);
      done(failure);
    });
  });
}

void fixAllRecords(QuilloraCommunityFolder& folder) {
  scan(folder, {.type = "Images", .conditions = {{"parentDrawing", Is::NotEqual, ""}}, .keys = listKeys()},
       [&folder](const Records& page) { folder.updateMissingFieldsReccords(page); });
}

void repairFeaturedPosters(QuilloraCommunityFolder& folder) { repairPostersWith(folder, "featured", 1); }

void repairOftenHiddenPosters(QuilloraCommunityFolder& folder) {
  repairPostersWith(folder, "hidden", kHiddenPostsThatRestrict);
}
