#include "sharing/community/records/record_scans.h"

#include "sharing/community/records/community_folder.h"

using Is = RecordQuery::Is;

void CommunityScans::scan(const RecordQuery& page, std::function<void(const Records&)> take,
                          void (CommunityScans::*next)(const Cursor&)) {
  auto cursor = std::make_shared<Cursor>();
  auto attempt = [=, this](Completion ended) {
    database_.query(this, page, [=](RecordPage answer, Failure failure) {
      logFailure("queryAllRecordsForUpdate : ", failure);
      if (!failure) take(answer.records);
      *cursor = answer.next;
      ended(failure);
    });
  };
  withRetries(this, attempt, [=, this](Failure failure) {
    if (!failure && *cursor) (this->*next)(*cursor);
  });
}

void CommunityScans::queryAllRecordsForUpdate(const Cursor& cursor) {
  const RecordQuery all{
      .type = "Images", .conditions = {{"parentDrawing", Is::NotEqual, ""}}, .keys = community::listKeys()};
  scan(
      cursor.value_or(all), [this](const Records& posts) { folder_.updateMissingFieldsReccords(posts); },
      &CommunityScans::queryAllRecordsForUpdate);
}

void CommunityScans::countPosters(const Records& posts, QHash<QString, int>& counts, int enough) {
  for (const Record& post : posts) {
    const QString user = post.text("user");
    if (++counts[user] != enough) continue;
    qCDebug(communityLog, "Found %s", qPrintable(user));
    folder_.requestUserRecordUpdate(user);
  }
}

void CommunityScans::featuredOperationWithCursor(const Cursor& cursor) {
  const RecordQuery featured{
      .type = "Images", .conditions = {{"featured", Is::Equal, community::kByModerators}}, .keys = {"user"}};
  if (!cursor) featuredPosts_.clear();
  scan(
      cursor.value_or(featured), [this](const Records& posts) { countPosters(posts, featuredPosts_, 1); },
      &CommunityScans::featuredOperationWithCursor);
}

void CommunityScans::hiddenOperationWithCursor(const Cursor& cursor) {
  const RecordQuery hidden{
      .type = "Images", .conditions = {{"hidden", Is::Equal, community::kHidden}}, .keys = {"user"}};
  if (!cursor) hiddenPosts_.clear();
  scan(
      cursor.value_or(hidden),
      [this](const Records& posts) { countPosters(posts, hiddenPosts_, community::kHiddenPostsThatRestrict); },
      &CommunityScans::hiddenOperationWithCursor);
}
