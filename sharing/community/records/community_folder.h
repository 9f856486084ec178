#pragma once
// The community's one client: who the user is, the records met so far, and the helpers that do the rest.
// Everything here happens on the main thread. Screens watch records by name and hear when they change.

#include <QHash>

#include "document/store/quillora_folder.h"
#include "sharing/community/records/community_listing.h"
#include "sharing/community/records/community_votes.h"
#include "sharing/community/records/image_manager.h"
#include "sharing/community/records/moderation.h"
#include "sharing/community/records/record_updaters.h"
#include "sharing/community/records/report_manager.h"

class QuilloraCommunityFolder : public QuilloraFolder {
 public:
  QuilloraCommunityFolder();
  static QuilloraCommunityFolder& getCommunityFolder();  // made on first use

  CommunityListing& listing() { return *listing_; }
  CommunityVotes& votes() { return *votes_; }
  CloudkitImageManager& images() { return *images_; }
  CloudkitReportImageManager& reports() { return *reports_; }
  CommunityModeration& moderation() { return *moderation_; }

  // Who the user is
  void setUserRecordID(Completion done = {});  // asks the database, unless it is known
  QString userRecordName() const { return userRecordName_; }
  bool isModerator() const { return moderator_; }
  void setModerator(bool moderator) { moderator_ = moderator; }  // shows the tools; the rights are the server's
  community::Viewer viewer() const;
  qint64 popularVotes = 3;  // the fewest likes of a popular post

  // Records, as last seen
  std::optional<Record> post(const QString& name) const;
  std::optional<Record> user(const QString& name) const;
  void remember(const Record& record);  // tells who watches it
  Signal<QString> recordChanged;        // its name

  using UserHandler = std::function<void(const Record& user)>;
  // Twice for a user who was seen before: as remembered, then as stored. Not at all after a failure.
  void fetchUserRecordNamed(const QString& name, Object* owner = nullptr, UserHandler handler = {});
  void queryAllRecordsFromUser(const QString& user, bool restrictedToVisible, Object* owner,
                               RecordDatabase::Answer<Records> answer);

  void increaseDownloadCountForImageRecord(const QString& post);
  void deleteRecordWithName(const QString& post, Object* owner, Completion done);

  // Repair
  void requestRepairOn(const QString& post) { imageRecordUpdater_->addRecordToRepairList(post); }
  void requestUserRecordUpdate(const QString& user = {});  // none: the current user
  void updateMissingFieldsReccords(const Records& posts);

  // In the gallery
  Ref<View> visual() override;
  QImage backgroundImage() const override;
  void setInfoViewsVisible(bool visible, bool animated) override;
  bool infoViewsVisible() const { return infoViewsVisible_; }
  Signal<bool, bool> infoViewsShouldShow;  // for its covers: visible, animated
  QString coverRecordName;
  int featuredCount = 0;  // on the first page, as the cover last saw it

 private:
  RecordDatabase& database_ = RecordDatabase::shared();
  QString userRecordName_;
  bool moderator_ = false, infoViewsVisible_ = false;
  QHash<QString, Record> posts_, users_;
  Ref<CommunityListing> listing_ = make<CommunityListing>(*this);
  Ref<CommunityVotes> votes_ = make<CommunityVotes>(*this);
  Ref<CloudkitImageManager> images_ = make<CloudkitImageManager>(*this);
  Ref<CloudkitReportImageManager> reports_ = make<CloudkitReportImageManager>(*this);
  Ref<CommunityModeration> moderation_ = make<CommunityModeration>(*this);
  Ref<CloudkitImageRecordUpdater> imageRecordUpdater_ = make<CloudkitImageRecordUpdater>(*this);
  Ref<CloudKitUserRecordUpdater> userRecordUpdater_ = make<CloudKitUserRecordUpdater>(*this);
};
