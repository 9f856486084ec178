#pragma once
// The community's one client: who the user is, the records met so far, and the helpers that do the rest. Screens talk
// to it alone. Everything here happens on the main thread.

#include "document/store/quillora_folder.h"
#include "sharing/community/records/community_listing.h"
#include "sharing/community/records/community_votes.h"
#include "sharing/community/records/image_manager.h"
#include "sharing/community/records/moderation.h"
#include "sharing/community/records/record_scans.h"
#include "sharing/community/records/record_updaters.h"
#include "sharing/community/records/report_manager.h"

class QuilloraCommunityFolder : public QuilloraFolder {
 public:
  using QueryType = QuilloraCommunityQueryType;
  using ImageHandler = CloudkitImageManager::Handler;
  using UserHandler = std::function<void(const Record& user)>;
  QuilloraCommunityFolder();
  static QuilloraCommunityFolder& getCommunityFolder();  // made on first use

  // Who the user is
  void setUserRecordID(Completion done = {});  // asks the database, unless it is known
  QString userRecordName() const { return userRecordName_; }
  bool isModerator() const { return moderator_; }
  void setModerator(bool moderator) { moderator_ = moderator; }  // shows the tools; the rights are the server's

  // The listing that is shown; community_listing.h tells when a completion runs
  void queryWithType(QueryType type, Object* owner, Completion completion) {
    listing_->queryWithType(type, owner, std::move(completion));
  }
  void queryWithPredicate(const std::optional<RecordQuery>& predicate, Object* owner, Completion completion) {
    listing_->queryWithPredicate(predicate, owner, std::move(completion));
  }
  void queryCurrentCursorForType(QueryType type, Object* owner, Completion completion) {
    listing_->queryCurrentCursorForType(type, owner, std::move(completion));
  }
  std::optional<RecordQuery> getPredicateFromType(QueryType type) const;
  QueryType getLastQueryType() const { return listing_->getLastQueryType(); }
  bool hasMoreContent() const { return listing_->hasMoreContent(); }
  const Records& currentFilterRecords() const { return listing_->currentFilterRecords(); }
  QString getRecordNameFromIndex(int index) const { return currentFilterRecords().value(index).id; }
  DrawingEntries folderDescriptor() override { return folderDescriptorStartingFromIndex(0); }
  DrawingEntries folderDescriptorStartingFromIndex(int index) const;
  int numberOfDrawings() override { return int(currentFilterRecords().size()); }
  qint64 popularVotes = 3;  // the fewest likes of a popular post

  // Records, as last seen
  std::optional<Record> getRecordFromID(const QString& post) const;
  std::optional<Record> getUserRecordFromID(const QString& user) const;
  void remember(const Record& record);  // tells who watches it
  void forgetEarlierPosts();            // before a new listing, once they are many
  void updateEntryRecordCache(const QString& post, Completion done = {}) {
    updateRecordCache("Images", post, community::listKeys(), std::move(done));
  }
  void updatUserRecordCache(const QString& user, Completion done = {}) {
    updateRecordCache("Users", user, {}, std::move(done));
  }

  // A target has one watch under each name: another one replaces it.
  void addWatchOnRecord(const QString& record, Object* target, const char* name, std::function<void()> call);
  void removeAllWatchOnRecordWithTarget(Object* target, const char* name) { watchList_.disconnect(target, name); }
  void performWatchOnrecord(const QString& record) { watchList_(record); }

  // Twice for a user who was seen before: as remembered, then as stored. Not at all after a failure.
  void fetchUserRecordNamed(const QString& user, Object* owner = nullptr, UserHandler handler = {});
  void fetchUserRecord(const Record& post, Object* owner, UserHandler handler);  // of its poster
  void queryAllRecordsFromUser(const QString& user, Object* owner, RecordDatabase::Answer<Records> answer);
  // Those that everybody sees. No page: the first one; its answer tells the next.
  void queryVisibleRecordsFromUser(const QString& user, const std::optional<RecordQuery>& page, Object* owner,
                                   RecordDatabase::Answer<RecordPage> answer);

  // Pictures
  CloudkitImageManager& imageManager() { return *imageManager_; }
  void fetchRecordsImages(const Records& posts, Object* owner, ImageHandler handler);  // their thumbnails
  void fetchImageWith(const QString& post, bool asPreview, Object* owner, ImageHandler handler);
  QImage getImageForDrawing(const QString& post) const;  // the best that is at hand, if only a blank one
  QImage getFillerImageForDrawing(const QString& post) const;
  static QString saveImageToTempDirectory(const QImage& image);  // as PNG; empty if that failed

  // Asks the address that the settings name for this; without one the answer is yes, and a request itself will tell.
  static void connectedToInternet(bool showAlert, Object* owner, std::function<void(bool connected)> answer);

  // Likes, imports, reports
  void updateAllMyVotes(Completion done = {}) { votes_->updateAllMyVotes(std::move(done)); }
  void sendMyVoteWithRecord(const QString& post, Completion done) {
    votes_->sendMyVoteWithRecord(post, std::move(done));
  }
  bool checkMyVoteForRecord(const QString& post) const { return votes_->checkMyVoteForRecord(post); }
  QStringList getAllMyVotes() const { return votes_->getAllMyVotes(); }
  Signal<>& myVotesChanged() { return votes_->changed; }
  void increaseDownloadCountForImageRecord(const QString& post);
  // A report that is dropped on purpose is no failure.
  void reportRecordWithName(const QString& post, const QString& reason, Completion done = {});
  void deleteRecordWithName(const QString& post, Object* owner, Completion done);

  // Moderation
  void changeRecord(const QString& name, const QString& key, qint64 value, RecordChange change, Completion done) {
    moderation_->changeRecord(name, key, value, change, std::move(done));
  }
  void rotateImage(const QString& post, bool clockwise, Completion done) {
    imageManager_->rotateImage(post, clockwise, std::move(done));
  }
  void hideAllPostForUser(const QString& user, Completion done) {
    moderation_->hideAllPostForUser(user, std::move(done));
  }
  void getAllReportsForImage(const QString& post, Object* owner, RecordDatabase::Answer<Records> answer) {
    moderation_->getAllReportsForImage(post, owner, std::move(answer));
  }

  // Repair
  void requestRepairOn(const QString& post);               // of its pictures and its size
  void requestUserRecordUpdate(const QString& user = {});  // none: the current user
  void userRecordWasupdated(const Record& user);
  void updateMissingFieldsReccords(const Records& posts);
  void fixAllRecords() { scans_->queryAllRecordsForUpdate(); }
  void featuredOperationWithCursor() { scans_->featuredOperationWithCursor(); }
  void hiddenOperationWithCursor() { scans_->hiddenOperationWithCursor(); }

  // Its cover in the gallery
  Ref<View> visual() override;
  QImage backgroundImage() const override;
  void setInfoViewsVisible(bool visible, bool animated) override;
  bool infoViewsVisible() const { return infoViewsVisible_; }
  void hideNewBagde();
  Signal<bool, bool> infoViewsShouldShow;  // for its covers: visible, animated
  Signal<> newBadgeShouldHide;
  // Shows what is cached at once, and the newest featured drawing when it has come. Never for a dead owner.
  void preloadItemForAnimation(Object* owner, std::function<void(const QImage&)> show);
  DrawingEntry setDescriptorForCoverImage() const;
  int featuredCount() const { return featuredCount_; }  // on the first page, as the cover last saw it

 private:
  community::Viewer viewer() const;
  void updateRecordCache(const QString& type, const QString& name, const QStringList& keys, Completion done);

  RecordDatabase& database_ = RecordDatabase::shared();
  QString userRecordName_;
  bool moderator_ = false, infoViewsVisible_ = false;
  QHash<QString, Record> recordsCacheForEntry_, recordsCacheForUser_;
  Signal<QString> watchList_;  // the name of a record that has changed
  QString coverRecordName_;
  int featuredCount_ = 0;

  Ref<CommunityListing> listing_ = make<CommunityListing>(*this);
  Ref<CommunityVotes> votes_ = make<CommunityVotes>(*this);
  Ref<CloudkitImageRecordUpdater> imageRecordUpdater_ = make<CloudkitImageRecordUpdater>(*this);
  Ref<CloudKitUserRecordUpdater> userRecordUpdater_ = make<CloudKitUserRecordUpdater>(*this);
  Ref<CloudkitImageManager> imageManager_ = make<CloudkitImageManager>(*this);
  Ref<CloudkitReportImageManager> reportImageManager_ = make<CloudkitReportImageManager>(*this);
  Ref<CommunityModeration> moderation_ = make<CommunityModeration>(*this);
  Ref<CommunityScans> scans_ = make<CommunityScans>(*this);
};
