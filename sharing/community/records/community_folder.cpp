#include "sharing/community/records/community_folder.h"

#include "services/app.h"
#include "sharing/community/screens/community_cover.h"
#include "sharing/community/screens/community_look.h"

QuilloraCommunityFolder::QuilloraCommunityFolder() : QuilloraFolder(nullptr, {{"title", tr("Community")}}) {
  setUserRecordID();
}

QuilloraCommunityFolder& QuilloraCommunityFolder::getCommunityFolder() {
  return app().shared<QuilloraCommunityFolder>();
}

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

community::Viewer QuilloraCommunityFolder::viewer() const {
  return {userRecordName_, moderator_, votes_->getAllMyVotes(), popularVotes, Record::now()};
}

std::optional<Record> QuilloraCommunityFolder::post(const QString& name) const {
  return posts_.contains(name) ? std::optional(posts_[name]) : std::nullopt;
}

std::optional<Record> QuilloraCommunityFolder::user(const QString& name) const {
  return users_.contains(name) ? std::optional(users_[name]) : std::nullopt;
}

void QuilloraCommunityFolder::remember(const Record& record) {
  (record.type == "Users" ? users_ : posts_)[record.id] = record;
  recordChanged(record.id);
}

void QuilloraCommunityFolder::fetchUserRecordNamed(const QString& name, Object* owner, UserHandler handler) {
  if (auto known = user(name); known && handler) loop().after(0, owner, nullptr, [=] { handler(*known); });
  database_.fetch(this, "Users", name, {}, [=, this, alive = Weak<Object>(owner)](Record user, Failure failure) {
    if (failure) return logFailure("error--------", failure);
    remember(user);
    if (handler && alive) handler(user);
  });
}

void QuilloraCommunityFolder::queryAllRecordsFromUser(const QString& name, bool restrictedToVisible, Object* owner,
                                                      RecordDatabase::Answer<Records> answer) {
  RecordQuery query = community::postsOfUser(name, restrictedToVisible, viewer());
  database_.queryAll(this, query, [=, this, alive = Weak<Object>(owner)](Records posts, Failure failure) {
    logFailure("error--------", failure);
    for (const Record& post : posts) remember(post);
    auto record = user(name);
    if (!failure && restrictedToVisible && record && !userRecordUpdater_->checkUserRecord(*record, posts))
      requestUserRecordUpdate(name);
    if (alive) answer(posts, failure);
  });
}

void QuilloraCommunityFolder::increaseDownloadCountForImageRecord(const QString& post) {
  database_.update(
      this, "Images", post, [](Record& record) { record.set("downloadCount", record.integer("downloadCount") + 1); },
      [](Record, Failure failure) { logFailure("error--------", failure); }, Retry::UnlessAnswerLost);
}

void QuilloraCommunityFolder::deleteRecordWithName(const QString& post, Object* owner, Completion done) {
  withRetries(
      this, [=, this](Completion ended) { database_.remove(this, "Images", post, ended); },
      [=, this, alive = Weak<Object>(owner)](Failure failure) {
        logFailure("error--------", failure);
        if (!failure) {
          posts_.remove(post);
          listing_->forget(post);
          images_->removeImagefromCache(post);
          requestUserRecordUpdate();
        }
        if (alive) done(failure);
      });
}

void QuilloraCommunityFolder::requestUserRecordUpdate(const QString& user) {
  userRecordUpdater_->addRecordToRepairList(user.isEmpty() ? userRecordName_ : user);
}

void QuilloraCommunityFolder::updateMissingFieldsReccords(const Records& posts) {
  for (Record post : posts) {
    if (!community::fillMissingFields(post)) continue;
    database_.save(this, post, [this](Record stored, Failure failure) {
      if (failure)
        logFailure("updateMissingFieldsReccords : ", failure);
      else
        remember(stored);
    });
  }
}

Ref<View> QuilloraCommunityFolder::visual() { return make<CommunityCover>(*this); }

QImage QuilloraCommunityFolder::backgroundImage() const {
  static const QImage ground = [] {
    QImage image(256, 256, QImage::Format_RGB32);
    image.fill(community::kGround);
    return image;
  }();
  return ground;
}

void QuilloraCommunityFolder::setInfoViewsVisible(bool visible, bool animated) {
  infoViewsVisible_ = visible;
  infoViewsShouldShow(visible, animated);
}
