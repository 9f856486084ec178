#pragma once
// The community's records and the rules that can be read from them. The fields are in assets/records/schema.sql.

#include <QSize>

#include "services/cloud/record.h"

enum QuilloraCommunityUserFlags {  // bits of "userFlags"
  QuilloraCommunityUserFlagBanned = 0x01,
  QuilloraCommunityUserFlagReportsIgnored = 0x02,
  QuilloraCommunityUserFlagFeaturedBadgeShown = 0x04,
  QuilloraCommunityUserFlagInspiringBadgeShown = 0x08,
  QuilloraCommunityUserFlagRestricted = 0x10,
  QuilloraCommunityUserFlagPro = 0x20,
};

enum class QuilloraCommunityQueryType {
  User,
  LastPosted,
  Popular,
  Pro,
  Featured,
  Voted,
  Inspiring,
  AdminNew,
  AdminReported,
  AdminHidden,
  AdminImportPhoto,
  AdminInspired,
};

namespace community {

using QueryType = QuilloraCommunityQueryType;

enum HiddenValue { kShown = 0, kHidden = 1, kNotPopular = 2 };
enum FeaturedValue { kNotFeatured = 0, kByModerators = 1, kByPro = 2 };

constexpr qint64 kDay = 86'400'000;  // milliseconds for which a new post waits
constexpr int kPageSize = 50;
constexpr int kLikesThatProtect = 3;  // from being reported
constexpr int kHiddenPostsThatRestrict = 3;

// User defaults
inline constexpr const char* kUserFlagsKey = "com.morvane.quillora:community.userFlags";
inline constexpr const char* kShowFeatureBadgeKey = "kCommunityFolderShowUserFeatureBadgeOnNextOpening";
inline constexpr const char* kHideNewBadgeKey = "com.morvane.quillora.communityFolderShouldHideNewBadge";

const QStringList& listKeys();  // what a listing fetches of a post

// Of a record that may be missing.
QString getAsText(const QString& key, const std::optional<Record>& record, const QString& otherwise = {});
qint64 getAsInteger(const QString& key, const std::optional<Record>& record, qint64 otherwise = 0);

bool isUserRecordNotVisible(const Record& post);  // hidden, or reported
bool fillMissingFields(Record& post);             // answers whether one was missing
qint64 likesOf(const Record& post);               // never below 0
bool hasSize(const Record& post);
QSize sizeOf(const Record& post);  // pixels; 512 for a side that it doesn't tell

struct Totals {
  qint64 posts = 0, likes = 0;
};
Totals totalsOf(const Records& posts);  // of the visible ones

// Names, titles and e-mail addresses are stored percent-escaped. Read, they are one short line.
QString escaped(const QString& text);
QString readable(const Record& post, const QString& key, const QString& otherwise);

struct Viewer {
  QString user;  // empty: not known
  bool isModerator = false;
  QStringList liked;
  qint64 popularVotes = 3;
  qint64 now = 0;
};
// None: there is nothing to list for this viewer.
std::optional<RecordQuery> getPredicateFromType(QueryType type, const Viewer& viewer);
RecordQuery postsOfUser(const QString& user, bool restrictedToVisible, const Viewer& viewer);

}  // namespace community
