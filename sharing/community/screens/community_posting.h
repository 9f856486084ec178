#pragma once
// The whole way of a post as the user sees it, from wherever it starts: the limit, the form, the wait, and the badge or
// the reason why not. One post at a time.

#include "sharing/community/records/cloudkit_sharing.h"
#include "sharing/community/screens/post_form.h"

class QuilloraAlertView;

class CommunityPosting : public Object,
                         public QuilloraSharingCommunityViewControlerDelegate,
                         public CloudkitSharingDelegate {
 public:
  using Done = std::function<void(bool posted)>;
  static CommunityPosting& shared();
  static bool emailIsValid(const QString& text);

  // `image` as it is shown. No package: the drawing on the canvas. False: refused, and the user knows why.
  // `done` runs once in any case.
  bool shareOnQuillorad(const QImage& image, const QString& package, Done done = {});
  bool holdsApplication() const { return backgroundTask_.has_value(); }

  void sharingCommunityCancelledByUser(QuilloraSharingCommunityViewControler& form) override;
  void sharingCommunityAcceptedByUser(QuilloraSharingCommunityViewControler& form) override;
  void cloudkitSharingWarning(CloudkitSharing&, const QString& message) override { warning_ = message; }
  void cloudkitSharingDidFail(CloudkitSharing&, const QString& message) override;
  void cloudkitSharingDidSucceed(CloudkitSharing&, int contestId) override;

 private:
  QString whyNotNow() const;
  void doShareOnQuillorad();
  void letApplicationEnd();
  void end(bool posted);

  bool sharing_ = false;
  QImage image_;
  QString package_, warning_;
  Done done_;
  Ref<CloudkitSharing> poster_;
  Ref<QuilloraAlertView> sending_;  // the user may close it and go on
  std::optional<int> backgroundTask_;
};
