#include "sharing/community/records/moderation.h"

#include "sharing/community/records/community_folder.h"

void CommunityModeration::changeRecord(const QString& name, const QString& key, qint64 value, RecordChange change,
                                       Completion done) {
  const bool isApproval = key != "userFlags" && (key == "hidden" || key == "reported" ? value == 0 : value > 0);
  const auto hasChanged = std::make_shared<bool>(false);
  auto apply = [=, this](Record& record) {
    *hasChanged = isApproval && !folder_.imageManager().areUpToDate(record);
    if (*hasChanged) return;
    const qint64 now = record.integer(key);
    record.set(key, change == RecordChange::ToValue   ? value
                    : change == RecordChange::AddFlag ? now | value
                                                      : now & ~value);
  };
  database_.update(this, key == "userFlags" ? "Users" : "Images", name, apply,
                   [=, this](Record record, Failure failure) {
                     if (*hasChanged) folder_.imageManager().removeImagefromCache(name);
                     if (!failure) folder_.remember(record);
                     if (!*hasChanged) return done(failure);
                     const QString why = tr("The poster has exchanged this picture.\nLook at it again.");
                     done(Error{"Community", 0, why.toStdString()});
                   });
}

void CommunityModeration::hideAllPostForUser(const QString& user, Completion done) {
  folder_.queryAllRecordsFromUser(user, this, [=, this](Records posts, Failure failure) {
    if (posts.isEmpty()) return done(failure);
    struct Outcome {
      qsizetype left;
      Failure failure;
    };
    auto outcome = std::make_shared<Outcome>(Outcome{posts.size()});
    for (const Record& post : posts) {
      changeRecord(post.id, "hidden", community::kHidden, RecordChange::ToValue, [=](Failure failure) {
        if (failure) qWarning("Error : %s hidding %s", failure->text.c_str(), qPrintable(post.id));
        if (failure) outcome->failure = failure;
        if (--outcome->left > 0) return;
        if (!outcome->failure) qCDebug(communityLog, "Ban poster hide --------%s", qPrintable(user));
        done(outcome->failure);
      });
    }
  });
}

void CommunityModeration::getAllReportsForImage(const QString& post, Object* owner,
                                                RecordDatabase::Answer<Records> answer) {
  RecordQuery reports{.type = "Report", .conditions = {{"Image", RecordQuery::Is::Equal, post}}, .newestFirst = false};
  database_.queryAll(owner, reports, std::move(answer));
}
