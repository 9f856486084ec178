#include "sharing/community/records/moderation.h"

#include "services/loop.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/records/pictures.h"

namespace {

constexpr int kRotatedQuality = 85;

// Without a readable full picture it stays as it is.
Record rotated(Record post, const QMap<QString, QByteArray>& assets, bool clockwise) {
  for (QString key : {"file", "preview", "thumbnail"}) {
    QImage turned = community::rotateImage(community::decodePicture(assets.value(post.text(key))), clockwise);
    if (turned.isNull() && key == "file") break;
    if (turned.isNull()) continue;
    post.setAsset(key, community::jpegOf(turned, kRotatedQuality));
    if (key != "file") continue;
    post.set("width", QString::number(turned.width()));
    post.set("height", QString::number(turned.height()));
  }
  return post;
}

}  // namespace

RecordDatabase::Answer<Record> CommunityModeration::remembering(Completion done) {
  return [this, done = std::move(done)](Record record, Failure failure) {
    if (!failure) folder_.remember(record);
    done(failure);
  };
}

void CommunityModeration::changeRecord(const QString& post, const QString& key, qint64 value, Completion done) {
  database_.update(
      this, "Images", post, [=](Record& record) { record.set(key, value); }, remembering(done));
}

void CommunityModeration::changeUserFlag(const QString& user, QuilloraCommunityUserFlags flag, bool add,
                                         Completion done) {
  auto change = [=](Record& record) {
    qint64 flags = record.integer("userFlags");
    record.set("userFlags", add ? flags | flag : flags & ~qint64(flag));
  };
  database_.update(this, "Users", user, change, remembering(done));
}

void CommunityModeration::hideAllPostForUser(const QString& user, Completion done) {
  folder_.queryAllRecordsFromUser(user, false, this, [this, done](Records posts, Failure failure) {
    if (posts.isEmpty()) return done(failure);
    struct Outcome {
      qsizetype left;
      Failure failure;
    };
    auto outcome = std::make_shared<Outcome>(Outcome{posts.size()});
    for (const Record& post : posts) {
      changeRecord(post.id, "hidden", community::kHidden, [outcome, done](Failure failure) {
        if (failure) outcome->failure = failure;
        if (--outcome->left == 0) done(outcome->failure);
      });
    }
  });
}

void CommunityModeration::rotateImage(const QString& name, bool clockwise, Completion done) {
  auto attempt = [=, this](Completion ended) {
    database_.fetch(this, "Images", name, {"file", "preview", "thumbnail"}, [=, this](Record post, Failure failure) {
      if (failure) return ended(failure);
      QStringList ids{post.text("file"), post.text("preview"), post.text("thumbnail")};
      database_.fetchAssets(this, ids, [=, this](QMap<QString, QByteArray> assets, Failure failure) {
        if (failure)
          ended(failure);
        else
          saveRotated(post, assets, clockwise, ended);
      });
    });
  };
  auto end = [=, this](Failure failure) {
    folder_.images().removeImagefromCache(name);
    done(failure);
  };
  withRetries(this, attempt, end, Retry::UnlessAnswerLost);
}

void CommunityModeration::saveRotated(Record post, const QMap<QString, QByteArray>& assets, bool clockwise,
                                      Completion done) {
  auto result = std::make_shared<Record>();
  loop().work(
      Priority::Normal, [=] { *result = rotated(post, assets, clockwise); },
      [this, alive = Weak<Object>(this), result, done] {
        if (!alive) return;
        if (!result->hasChanges()) return done(recordError(RecordError::AssetNotFound, "The picture is missing."));
        database_.save(this, *result, remembering(done));
      });
}

void CommunityModeration::getAllReportsForImage(const QString& post, Object* owner,
                                                RecordDatabase::Answer<Records> answer) {
  RecordQuery reports{.type = "Report", .conditions = {{"Image", RecordQuery::Is::Equal, post}}, .newestFirst = false};
  database_.queryAll(owner, reports, std::move(answer));
}
