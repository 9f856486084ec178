#pragma once
// Old drawings that couldn't be converted, one at a time behind a progress bar: each gets its thumbnail, and what can
// be read of it becomes a package. Its files stay, and the user is told where. If the user agrees, a report tells what
// the folders held before and after.

#include <deque>

#include "document/folders/old_format.h"

class QuilloraAlertView;
class QuilloraFileManager;

class ThumbnailRepair : public Object {
 public:
  // Without `sendReport` the user isn't asked.
  explicit ThumbnailRepair(std::function<void(const QVariantMap&)> sendReport) : sendReport_(std::move(sendReport)) {}

  void addThumbnails(const std::vector<OldDrawing>& drawings);  // takes those that haven't been repaired
  void checkThumbnails(std::function<void()> done);

 private:
  void rebuildDatabase(bool sendAnalytics);
  void createThumbnails();
  void finish();
  void tellWhatIsLeft();

  const std::function<void(const QVariantMap&)> sendReport_;
  std::deque<OldDrawing> thumbnails_;
  QStringList folders_;  // where they lie
  size_t countAtStart_ = 0;
  std::optional<QVariantMap> analytics_;
  std::function<void()> done_;
  Ref<QuilloraAlertView> progress_;
};

void repairWhatIsLeftOverIn(QuilloraFileManager& store);  // from now on, after each of its conversions
