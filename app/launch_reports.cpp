#include "app/launch_reports.h"

#include "document/drawing_host.h"
#include "kit/controls/alert.h"
#include "services/app.h"
#include "ui/help/maker_pages.h"

namespace {
constexpr double kLinger = 1;  // seconds; a quick update would only flash
}

void LaunchReports::updateProgressIndicator(int done, int total) {
  if (!progress_) progress_ = make<QuilloraAlertView>(QString(), tr("Updating your files"));
  progress_->setProgress(double(done) / total);
  progress_->show();
  if (done == total) loop().after(kLinger, progress_.get(), "done", [alert = progress_] { alert->dismiss(); });
}

void LaunchReports::callErrorOnMovingIfNeeded(const FolderCheck& found) {
  if (found.canKeepDrawings && found.allUpdated) return;
  if (progress_) progress_->dismiss();
  if (!found.canKeepDrawings)
    tell({.title = "Your drawings can't be saved",
          .text = "The disk is full, or Quillora may not write to its folder. You can draw, "
                  "but make room before you close the window."});
  else
    tell({.text = "Some of your files were not updated", .then = [] { openPage(onlineHelpPage()); }});
}
