#pragma once
// Makes the missing thumbnails of old drawings, one at a time behind a progress bar. A drawing that can't be pictured
// is left as it is. If the user agrees, a report tells what the folders held before and after.

#include <deque>

#include "document/formats/old_format.h"

class Alert;

class ThumbnailRepair : public Object {
 public:
  explicit ThumbnailRepair(std::function<void(const QVariantMap&)> sendReport) : sendReport_(std::move(sendReport)) {}

  void addThumbnails(const std::vector<OldDrawing>& drawings);  // takes those that have none
  void checkThumbnails(std::function<void()> done);

 private:
  void rebuildDatabase(bool sendAnalytics);
  void createThumbnails();
  void finish();

  const std::function<void(const QVariantMap&)> sendReport_;
  std::deque<OldDrawing> thumbnails_;
  size_t countAtStart_ = 0;
  std::optional<QVariantMap> analytics_;
  std::function<void()> done_;
  Ref<Alert> progress_;
};
