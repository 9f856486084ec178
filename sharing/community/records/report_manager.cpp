#include "sharing/community/records/report_manager.h"

#include "sharing/community/records/community_folder.h"

void CloudkitReportImageManager::reportRecordWithName(const QString& name, const QString& reason, Completion done) {
  if (!done) done = [](Failure failure) { logFailure("error--------", failure); };
  folder_.setUserRecordID([=, this](Failure failure) {
    auto user = folder_.user(folder_.userRecordName());
    auto post = folder_.post(name);
    bool ignored = user && (user->integer("userFlags") & QuilloraCommunityUserFlagReportsIgnored);
    bool liked = post && community::likesOf(*post) >= community::kLikesThatProtect;
    if (failure || ignored || liked || name.isEmpty())
      done(failure);
    else
      reportRecord(name, reason, done);
  });
}

void CloudkitReportImageManager::reportRecord(const QString& post, const QString& reason, Completion done) {
  Record report = Record::create("Report");
  report.set("Reporter", folder_.userRecordName());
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
    done(failure);
  });
}
