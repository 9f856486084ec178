#pragma once
// What the user learns of the folder check at the launch: how far it is, when it has work to do, and what failed.

#include "document/store/launch_check.h"
#include "services/base.h"

class QuilloraAlertView;

class LaunchReports : public Object {
 public:
  void updateProgressIndicator(int done, int total);
  void callErrorOnMovingIfNeeded(const FolderCheck& found);

 private:
  Ref<QuilloraAlertView> progress_;
};
