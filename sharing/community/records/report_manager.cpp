#include "sharing/community/records/report_manager.h"

#include "sharing/community/records/community_folder.h"

void CloudkitReportImageManager::reportRecord(const QString& post, const QString& reason, const QString& user,
                                              Completion done) {
  Record report = Record::create("Report");
  report.set("Reporter", user);
  report.set("Image", post);
  report.set("Reason", reason);
  withRetries(
      this, [=, this](Completion ended) { database_.save(this, report, [ended](Record, Failure f) { ended(f); }); },
      [=, this](Failure failure) { failure ? done(failure) : flagImageRecord(post, done); });
}

void CloudkitReportImageManager::flagImageRecord(const QString& name, Completion done) {
  auto flag = [](Record& post) {
    if (community::likesOf(post) < community::kLikesThatProtect) post.set("reported", 1);
  };
  database_.update(this, "Images", name, flag, [this, done](Record post, Failure failure) {
    if (!failure) folder_.remember(post);
    // An earlier report hides the drawing from members. This one has arrived all the same.
    done(is(failure, RecordError::UnknownRecord) ? Failure() : failure);
  });
}
