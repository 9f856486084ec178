#pragma once
// Asks why a drawing doesn't belong in the community.

#include "kit/controls/text_view.h"
#include "sharing/community/screens/community_look.h"

class QuilloraCommunityReportViewController : public CommunityCard {
 public:
  // After a report the button stays selected.
  static void CallWithImageName(const QString& post, Control* callerButton);
  static void CallWithImageIndex(int index, Control* callerButton);  // in the listing that is shown
  QuilloraCommunityReportViewController(QString post, Control* callerButton);

  void OnReport();
  void OnCancel() { hideAnimatedWithCompletion(); }
  void loadView() override;

 private:
  void ok() override { OnReport(); }
  void cancel() override { OnCancel(); }

  QString currentImageRecord_;
  Weak<Control> callerButton_;
  Ref<TextView> reportedReasonText_;
};
