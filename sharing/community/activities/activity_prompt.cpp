#include "sharing/community/activities/activity_prompt.h"

#include "document/drawing/quillora_document.h"
#include "services/loop.h"
#include "sharing/community/activities/activity_store.h"
#include "ui/help/popups/help_popup.h"

// Empty: the drawing is no activity.
static QString titleOfActivityOnCanvas() {
  const auto document = QuilloraDocument::currentDocument();
  const QString name = document ? QuilloraCKActivity::activityRecordId(document->fileURL()) : QString();
  return QuilloraCKActivity::sharedInstance().localizedTitleOfRecord(name);
}

bool isActivityOnCanvas() { return !titleOfActivityOnCanvas().isEmpty(); }

void showActivityOnCanvas(View& screen) {
  constexpr double kGalleryLeaves = 0.3, kReading = 3;  // seconds
  const QString title = titleOfActivityOnCanvas();
  if (title.isEmpty()) return;
  loop().after(kGalleryLeaves, &screen, "activity",
               [&screen, title] { QuilloraHelpPopup::showFeedbackInView(screen, title, {}, {}, kReading); });
}
