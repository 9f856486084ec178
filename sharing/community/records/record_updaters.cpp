#include "sharing/community/records/record_updaters.h"

#include "services/app.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/records/pictures.h"

using namespace community;

namespace {

using Is = RecordQuery::Is;

constexpr double kTick = 60;  // seconds
constexpr int kMostFailures = 5;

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

}  // namespace

void CloudKitRecordUpdaterBase::addRecordToRepairList(const QString& name) {
  if (!name.isEmpty() && !recordsNamesToRepair_.contains(name)) {
    recordsNamesToRepair_ << name;
    qCDebug(communityLog, "Record %s need repair", qPrintable(name));
  }
  RepairRecordsInQueue();
}

void CloudKitRecordUpdaterBase::RepairRecordsInQueue() {
  if (!currentRecordInRepairName_.isEmpty() || recordsNamesToRepair_.isEmpty()) return;
  currentRecordInRepairName_ = recordsNamesToRepair_.takeFirst();
  qCDebug(communityLog, "Repairing record  %s", qPrintable(currentRecordInRepairName_));
  database_.fetch(this, type_, currentRecordInRepairName_, keys_, [this](Record record, Failure failure) {
    if (failure) return repairEnded(failure);
    repairRecords(record, [this](std::optional<Record> repaired, Failure failure) {
      if (repaired && !failure)
        updateRecords(*repaired);
      else
        repairEnded(failure);
    });
  });
}

void CloudKitRecordUpdaterBase::updateRecords(const Record& record) {
  auto saved = [this](Record stored, Failure failure) {
    if (!failure) onRecordRepaired(stored);
    repairEnded(failure);
  };
  if (record.hasChanges())
    database_.save(this, record, saved);
  else
    saved(record, {});
}

void CloudKitRecordUpdaterBase::repairEnded(const Failure& failure) {
  const QString name = std::exchange(currentRecordInRepairName_, {});
  const bool hopeless = is(failure, RecordError::UnknownRecord) || is(failure, RecordError::NoPermission) ||
                        is(failure, RecordError::AssetNotFound);
  if (failure)
    qWarning("Error : %s updating %s", failure->text.c_str(), qPrintable(name));
  else
    qCDebug(communityLog, "Repaired %s", qPrintable(name));
  if (failure && !hopeless && ++failures_[name] < kMostFailures) {
    if (!recordsNamesToRepair_.contains(name)) recordsNamesToRepair_ << name;
    // Whoever saved it in between is through.
    if (!is(failure, RecordError::RecordChanged))
      return loop().after(kTick, this, "tick", [this] { RepairRecordsInQueue(); });
  } else {
    failures_.remove(name);
  }
  RepairRecordsInQueue();
}

bool CloudKitUserRecordUpdater::checkUserRecord(const Record& user, const Records& posts) const {
  Totals totals = totalsOf(posts);
  bool missesBadge = user.id == folder_.userRecordName() && (badgesEarned(posts) & ~user.integer("userFlags"));
  return user.integer("postCount") == totals.posts && user.integer("likeCount") == totals.likes && !missesBadge;
}

void CloudKitUserRecordUpdater::repairRecords(const Record& record, Repaired completion) {
  auto recount = [=, this](Record user, qint64 likesGiven) {
    const Totals totals = totalsOf(posts_);
    setIfOther(user, "postCount", totals.posts);
    setIfOther(user, "likeCount", totals.likes);
    setIfOther(user, "voteCount", likesGiven);
    if (user.id == folder_.userRecordName()) {
      if (badgesEarned(posts_) & ~user.integer("userFlags")) app().defaults.set(kShowFeatureBadgeKey, true);
      setIfOther(user, "userFlags", flagsAfter(user.integer("userFlags"), posts_));
    }
    completion(user, {});
  };
  folder_.queryAllRecordsFromUser(record.id, this, [=, this](Records posts, Failure failure) {
    if (failure) return completion({}, failure);
    posts_ = posts;
    const RecordQuery votes{.type = "Votes", .conditions = {{"user", Is::Equal, record.id}}};
    database_.count(this, votes, [=](qint64 likesGiven, Failure failure) {
      if (failure) return completion({}, failure);
      recount(record, likesGiven);
    });
  });
}

// The posts come after the user: the server looks at the user's flags.
void CloudKitUserRecordUpdater::onRecordRepaired(const Record& user) {
  folder_.userRecordWasupdated(user);
  if (user.id != folder_.userRecordName()) return;
  const bool oftenHidden = isOftenHidden(posts_);
  for (Record post : std::exchange(posts_, {})) {
    followFlags(post, user.integer("userFlags"), oftenHidden);
    if (post.hasChanges()) database_.save(this, post);
  }
}

void CloudkitImageRecordUpdater::repairRecords(const Record& record, Repaired completion) {
  if (record.text("user") != folder_.userRecordName()) return completion({}, {});
  auto rebuild = [](Record& post, const QByteArray& file) {
    const QImage image = decodePicture(file);
    if (image.isNull()) return;
    post.set("width", QString::number(image.width()));
    post.set("height", QString::number(image.height()));
    post.setAsset("preview", createReduceVersionOf(image, 1024, 40));
    post.setAsset("thumbnail", createReduceVersionOf(image, 512, 30));
    post.set("updateBuildVersion", app().bundle.info("CFBundleVersion").toString());
  };
  const QString asset = record.text("file");
  database_.fetchAsset(this, asset, [=, this](QByteArray file, Failure failure) {
    if (failure) return completion({}, failure);
    auto post = std::make_shared<Record>(record);
    loop().work(
        Priority::Low, [=] { rebuild(*post, file); },
        [post, completion, alive = Weak<Object>(this)] {
          if (!alive) return;
          if (post->hasChanges())
            completion(*post, {});
          else
            completion({}, recordError(RecordError::AssetNotFound, "The picture is missing."));
        });
  });
}

void CloudkitImageRecordUpdater::onRecordRepaired(const Record& post) { folder_.remember(post); }
