#pragma once
// What the record database holds and how it is asked. Types and their fields are in assets/records/schema.sql.

#include <QByteArray>
#include <QMap>
#include <QSet>
#include <QStringList>
#include <QVariant>
#include <optional>

#include "services/base.h"

// Everything in a fetched record is a stranger's input; an id passes Files::plainName before it names a file.
struct Record {
  QString type, id, creator;
  qint64 created = 0;  // dates are milliseconds since 1970
  qint64 tag = 0;      // counts the saves; 0: not stored yet
  QVariantMap fields;  // those that were asked for and have a value; an asset field holds the asset's id
  QSet<QString> changed;
  QMap<QString, QByteArray> newAssets;

  static Record create(const QString& type, const QString& id = {});  // no id: a new UUID
  static qint64 now();

  bool has(const QString& key) const { return fields.contains(key); }
  QString text(const QString& key, const QString& otherwise = {}) const;  // an empty text counts as none
  qint64 integer(const QString& key, qint64 otherwise = 0) const;         // of a text, too: 0 if it is no number
  QStringList list(const QString& key) const;

  // A save sends only what was set. Values are integers, doubles, texts and lists of texts.
  void set(const QString& key, const QVariant& value);
  void setAsset(const QString& key, const QByteArray& data) { newAssets[key] = data; }
  bool hasChanges() const { return !changed.isEmpty() || !newAssets.isEmpty(); }
};
using Records = QList<Record>;

struct RecordQuery {
  // A field without a value passes NotEqual and nothing else. In and NotIn take a QStringList, which may be empty.
  enum class Is { Equal, NotEqual, AtLeast, AtMost, In, NotIn };
  struct Condition {
    QString key;  // a field, "id" or "created"
    Is is;
    QVariant value;
  };
  struct Position {
    qint64 sortValue;
    QString id;
  };

  QString type;
  QList<Condition> conditions;  // all must hold
  QStringList keys;             // the fields wanted; none: all
  int limit = 200;              // of one page
  QString sortKey = "created";  // a date that every record has
  bool newestFirst = true;
  std::optional<Position> after;  // the cursor
};

struct RecordPage {
  Records records;
  std::optional<RecordQuery> next;  // none after the last page
};

enum class RecordError {
  Internal = 1,
  PartialFailure = 2,
  NetworkUnavailable = 3,  // nothing was changed
  NetworkFailure = 4,      // the answer is lost: a change may have been made or not
  ServiceUnavailable = 6,  // nor was anything here
  NotAuthenticated = 9,
  NoPermission = 10,
  UnknownRecord = 11,
  InvalidArguments = 12,
  RecordChanged = 14,
  AssetNotFound = 16,
  AssetModified = 17,
  IncompatibleVersion = 18,
  // We can't join the server.
  ShutOut = 19,           // whatever the password
  UnknownMember = 20,     // or it has no such community
  UnknownServer = 21,     // no computer has this name, or it is another one's
  UnknownAuthority = 22,  // nobody whom we know vouches for it
  NoCertificate = 23,     // in the file that the settings name
  ServerFull = 24,        // for a while
  Refused = 25,           // the text is the server's own. Another password may help
};
using Failure = std::optional<Error>;
inline constexpr const char* kRecordErrorDomain = "Records";
Error recordError(RecordError code, const QString& text = {});
bool is(const Failure& failure, RecordError code);
bool keepsUsOut(const Failure& failure);       // ShutOut and those below it
bool mayNeedPassword(const Failure& failure);  // the window asks for it, so it's no news for the terminal
