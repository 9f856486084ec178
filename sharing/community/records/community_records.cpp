#include "sharing/community/records/community_records.h"

#include <QUrl>

namespace community {
namespace {

using Is = RecordQuery::Is;
using Conditions = QList<RecordQuery::Condition>;

constexpr qint64 kUnknownSide = 512, kLargestSide = 1 << 16;
constexpr qint64 kMostLikes = 1'000'000'000;  // so that no sum overflows
constexpr int kLongestText = 100;

// Some of them turn the words around, so that one name could pass for another. Joiners belong to letters and emoji.
bool isUnseen(QChar letter) {
  constexpr char16_t kNonJoiner = 0x200c, kJoiner = 0x200d;
  const bool isFormat = letter.category() == QChar::Other_Format && letter != kNonJoiner && letter != kJoiner;
  return isFormat || letter.category() == QChar::Other_Control;
}

std::optional<Conditions> conditionsOf(QueryType type, const Viewer& viewer) {
  const Conditions visible{{"reported", Is::NotEqual, 1}, {"hidden", Is::NotEqual, kHidden}};
  const RecordQuery::Condition aDayOld{"created", Is::AtMost, viewer.now - kDay};
  if (type >= QueryType::AdminNew && !viewer.isModerator) return {};
  switch (type) {
    case QueryType::User:
      if (viewer.user.isEmpty()) return {};
      return Conditions{{"user", Is::Equal, viewer.user}};
    case QueryType::LastPosted:
      return Conditions{aDayOld} + visible;
    case QueryType::Popular:
      return Conditions{aDayOld,
                        {"voteCount", Is::AtLeast, viewer.popularVotes},
                        {"reported", Is::NotEqual, 1},
                        {"hidden", Is::Equal, kShown}};
    case QueryType::Pro:
      return Conditions{{"featured", Is::AtLeast, kByModerators}} + visible;
    case QueryType::Featured:
      return Conditions{{"featured", Is::Equal, kByModerators}} + visible;
    case QueryType::Voted:
      if (viewer.liked.isEmpty()) return {};
      return Conditions{{"id", Is::In, viewer.liked}};
    case QueryType::Inspiring:
      return Conditions{{"inspiring", Is::Equal, 1}} + visible;
    case QueryType::AdminNew:
      return visible;
    case QueryType::AdminReported:
      return Conditions{{"reported", Is::Equal, 1}};
    case QueryType::AdminHidden:
      return Conditions{{"hidden", Is::AtLeast, kHidden}, {"importPhoto", Is::NotEqual, 1}};
    case QueryType::AdminImportPhoto:
      return Conditions{{"importPhoto", Is::Equal, 1}};
    case QueryType::AdminInspired:
      return Conditions{{"parentDrawing", Is::NotEqual, ""}};
  }
  return {};
}

}  // namespace

const QStringList& listKeys() {
  static const QStringList keys{"width",       "height",   "parentDrawing", "voteCount", "title", "reported", "hidden",
                                "importPhoto", "featured", "inspiring",     "user",      "name",  "email"};
  return keys;
}

QString getAsText(const QString& key, const std::optional<Record>& record, const QString& otherwise) {
  return record ? record->text(key, otherwise) : otherwise;
}

qint64 getAsInteger(const QString& key, const std::optional<Record>& record, qint64 otherwise) {
  return record ? record->integer(key, otherwise) : otherwise;
}

bool isUserRecordNotVisible(const Record& post) {
  return post.integer("reported") != 0 || post.integer("hidden") == kHidden;
}

bool fillMissingFields(Record& post) {
  for (const char* key : {"hidden", "reported", "importPhoto"})
    if (!post.has(key)) post.set(key, 0);
  if (!post.has("parentDrawing")) post.set("parentDrawing", "");
  return post.hasChanges();
}

qint64 likesOf(const Record& post) { return std::clamp<qint64>(post.integer("voteCount"), 0, kMostLikes); }

bool hasSize(const Record& post) { return post.integer("width") > 0 && post.integer("height") > 0; }

QSize sizeOf(const Record& post) {
  auto side = [&](const char* key) {
    return int(post.integer(key) > 0 ? std::min(post.integer(key), kLargestSide) : kUnknownSide);
  };
  return {side("width"), side("height")};
}

Totals totalsOf(const Records& posts) {
  Totals totals;
  for (const Record& post : posts) {
    if (isUserRecordNotVisible(post)) continue;
    ++totals.posts;
    totals.likes += likesOf(post);
  }
  return totals;
}

QString escaped(const QString& text) { return QString::fromLatin1(QUrl::toPercentEncoding(text, "@")); }

QString readable(const Record& post, const QString& key, const QString& otherwise) {
  QString text = QUrl::fromPercentEncoding(post.text(key).left(12 * kLongestText).toUtf8()).simplified();
  text.removeIf(isUnseen);
  return text.isEmpty() ? otherwise : text.left(kLongestText);
}

std::optional<RecordQuery> getPredicateFromType(QueryType type, const Viewer& viewer) {
  auto conditions = conditionsOf(type, viewer);
  if (!conditions) return {};
  return RecordQuery{.type = "Images", .conditions = *conditions, .keys = listKeys(), .limit = kPageSize};
}

RecordQuery postsOfUser(const QString& user, bool restrictedToVisible, const Viewer& viewer) {
  RecordQuery query{.type = "Images", .conditions = {{"user", Is::Equal, user}}, .keys = listKeys()};
  if (restrictedToVisible) {
    query.conditions += Conditions{{"created", Is::AtMost, viewer.now - (viewer.isModerator ? 0 : kDay)},
                                   {"reported", Is::Equal, 0},
                                   {"hidden", Is::NotEqual, kHidden}};
  }
  return query;
}

}  // namespace community
