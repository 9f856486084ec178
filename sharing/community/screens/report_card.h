#pragma once
// Asks why a drawing doesn't belong in the community.

#include "kit/controls/text_view.h"
#include "sharing/community/screens/community_look.h"

class QuilloraCommunityReportViewController : public CommunityCard {
 public:
  // After a report the button stays selected.
  static void callWithImageName(const QString& post, Control* callerButton);
  QuilloraCommunityReportViewController(QString post, Control* callerButton);

  void ok() override;
  void loadView() override;

 private:
  QString post_;
  Weak<Control> callerButton_;
  Ref<TextView> reportedReasonText_;
};
