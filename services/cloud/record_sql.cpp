#include "services/cloud/record_sql.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QSqlRecord>

namespace record_sql {
namespace {

using Is = RecordQuery::Is;

constexpr int kLargestPage = 1000;

// A list is bound as one value, so that it may have any length.
QString listed(const SqlConnection& sql) {
  return sql.isServer() ? "(SELECT json_array_elements_text(CAST(? AS json)))" : "(SELECT value FROM json_each(?))";
}
QString asJson(const QStringList& list) {
  return QString::fromUtf8(QJsonDocument(QJsonArray::fromStringList(list)).toJson(QJsonDocument::Compact));
}

QString selection(SqlConnection& sql, const QString& type, const QStringList& keys) {
  if (keys.isEmpty()) return "*";
  QStringList columns{"id", "creator", "created", "tag"};
  for (const QString& key : keys) columns << sql.column(type, key);
  return columns.join(", ");
}

// A server could send more than its rules take (rights.sql), and listings are remembered.
qsizetype mostLettersOf(const QString& type) { return type == "Images" ? 4 << 10 : 64 << 10; }

Records recordsOf(QSqlQuery rows, const QString& type) {
  QSqlRecord columns = rows.record();
  Records records;
  while (records.size() <= kLargestPage && rows.next()) {
    Record record{.type = type};
    qsizetype room = mostLettersOf(type);
    for (int i = 0; i < columns.count(); ++i) {
      if (rows.isNull(i)) continue;
      QVariant value = rows.value(i);
      if (value.typeId() == QMetaType::QString) {
        const QString text = value.toString().left(room);
        room -= text.size();
        value = text;
      }
      record.fields[columns.fieldName(i)] = value;
    }
    record.id = record.fields.take("id").toString();
    record.creator = record.fields.take("creator").toString();
    record.created = record.fields.take("created").toLongLong();
    record.tag = record.fields.take("tag").toLongLong();
    records << record;
  }
  return records;
}

std::optional<Record> find(SqlConnection& sql, const QString& type, const QString& id, const QStringList& keys = {}) {
  QString statement = "SELECT " + selection(sql, type, keys) + " FROM " + sql.table(type) + " WHERE id = ?";
  Records found = recordsOf(sql.run(statement, {id}), type);
  return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

QString comparison(const SqlConnection& sql, Is is) {
  switch (is) {
    case Is::Equal:
      return " = ?";
    case Is::NotEqual:
      return sql.isServer() ? " IS DISTINCT FROM ?" : " IS NOT ?";
    case Is::AtLeast:
      return " >= ?";
    case Is::AtMost:
      return " <= ?";
    case Is::In:
      return " IN " + listed(sql);
    case Is::NotIn:
      return " NOT IN " + listed(sql);
  }
  return {};
}

QString source(SqlConnection& sql, const RecordQuery& query, QVariantList& values) {
  QStringList terms;
  if (query.after) {  // first, or SQLite takes longer the deeper the page lies
    terms << QString("(%1, id) %2 (?, ?)").arg(sql.column(query.type, query.sortKey), query.newestFirst ? "<" : ">");
    values << query.after->sortValue << query.after->id;
  }
  for (const auto& [key, is, value] : query.conditions) {
    terms << sql.column(query.type, key) + comparison(sql, is);
    values << (is == Is::In || is == Is::NotIn ? asJson(value.toStringList()) : value);
  }
  return " FROM " + sql.table(query.type) + (terms.isEmpty() ? "" : " WHERE " + terms.join(" AND "));
}

QString assetOwner(const QString& type, const QString& id) { return type + '/' + id; }

// An asset never changes: a new one takes the place of the old.
void storeAssets(SqlConnection& sql, Record& record) {
  QString owner = assetOwner(record.type, record.id);
  for (auto [key, data] : record.newAssets.asKeyValueRange()) {
    QString id = Record::create({}).id;
    sql.run("DELETE FROM assets WHERE record = ? AND field = ?", {owner, key});
    sql.run("INSERT INTO assets (id, creator, created, tag, record, field, data) VALUES (?, ?, ?, 1, ?, ?, ?)",
            {id, sql.user(), Record::now(), owner, key, data.isNull() ? QByteArray("") : data});
    record.set(key, id);
  }
}

Record insert(SqlConnection& sql, Record record) {
  if (auto stored = find(sql, record.type, record.id)) {
    if (stored->creator == sql.user()) return *stored;  // only the answer was lost
    throw recordError(RecordError::RecordChanged, "Somebody else has a record of this name.");
  }
  storeAssets(sql, record);
  QString columns = "id, creator, created, tag", marks = "?, ?, ?, 1";
  QVariantList values{record.id, sql.user(), record.created ? record.created : Record::now()};
  for (const QString& key : std::as_const(record.changed)) {
    columns += ", " + sql.column(record.type, key);
    marks += ", ?";
    values << record.fields.value(key);
  }
  QString statement = QString("INSERT INTO %1 (%2) VALUES (%3) ON CONFLICT DO NOTHING RETURNING *")
                          .arg(sql.table(record.type), columns, marks);
  Records stored = recordsOf(sql.run(statement, values), record.type);
  if (stored.isEmpty()) throw recordError(RecordError::RecordChanged, "There is such a record already.");
  return stored.first();
}

Record update(SqlConnection& sql, Record record) {
  storeAssets(sql, record);
  QString changes = "tag = tag + 1";
  QVariantList values;
  for (const QString& key : std::as_const(record.changed)) {
    changes += ", " + sql.column(record.type, key) + " = ?";
    values << record.fields.value(key);
  }
  values << record.id << record.tag;
  QString statement = "UPDATE " + sql.table(record.type) + " SET " + changes + " WHERE id = ? AND tag = ? RETURNING *";
  Records stored = recordsOf(sql.run(statement, values), record.type);
  if (!stored.isEmpty()) return stored.first();
  // A server hides from an update the rows that one may not change.
  bool untouched = fetch(sql, record.type, record.id, {}).tag == record.tag;
  throw recordError(untouched ? RecordError::NoPermission : RecordError::RecordChanged, "The record was not saved.");
}

}  // namespace

QString signIn(SqlConnection& sql) {
  for (const char* type : {"Users", "Private"})
    if (!find(sql, type, sql.user())) insert(sql, Record::create(type, sql.user()));
  return sql.user();
}

RecordPage page(SqlConnection& sql, const RecordQuery& query) {
  int limit = std::clamp(query.limit, 1, kLargestPage);
  QStringList keys = query.keys;
  if (!keys.isEmpty() && query.sortKey != "created" && !keys.contains(query.sortKey)) keys << query.sortKey;
  QVariantList values;
  QString statement = "SELECT " + selection(sql, query.type, keys) + source(sql, query, values) +
                      QString(" ORDER BY %1 %2, id %2 LIMIT ?")
                          .arg(sql.column(query.type, query.sortKey), query.newestFirst ? "DESC" : "ASC");
  values << limit + 1;  // the one more tells whether there is a next page
  RecordPage page{recordsOf(sql.run(statement, values), query.type)};
  if (page.records.size() > limit) {
    page.records.resize(limit);
    const Record& last = page.records.last();
    page.next = query;
    page.next->after = {query.sortKey == "created" ? last.created : last.integer(query.sortKey), last.id};
  }
  return page;
}

qint64 count(SqlConnection& sql, const RecordQuery& query) {
  QVariantList values;
  QString statement = "SELECT count(*)" + source(sql, query, values);
  QSqlQuery answer = sql.run(statement, values);
  return answer.next() ? answer.value(0).toLongLong() : 0;
}

Record fetch(SqlConnection& sql, const QString& type, const QString& id, const QStringList& keys) {
  if (auto found = find(sql, type, id, keys)) return *found;
  throw recordError(RecordError::UnknownRecord, "There is no such record.");
}

Record save(SqlConnection& sql, Record record) {
  return record.tag == 0 ? insert(sql, std::move(record)) : update(sql, std::move(record));
}

void remove(SqlConnection& sql, const QString& type, const QString& id) {
  sql.run("DELETE FROM assets WHERE record = ?", {assetOwner(type, id)});
  sql.run("DELETE FROM " + sql.table(type) + " WHERE id = ?", {id});
  // A server refuses a deletion without a word.
  if (find(sql, type, id)) throw recordError(RecordError::NoPermission, "Only who made a record may delete it.");
}

QMap<QString, QByteArray> assets(SqlConnection& sql, const QStringList& ids, qint64 largest) {
  QString sized = "SELECT id, sum(length(data)) OVER (ORDER BY length(data), id) AS total FROM assets WHERE id IN " +
                  listed(sql) + " AND length(data) <= ?";
  QSqlQuery rows = sql.run("SELECT id, data FROM (" + sized + ") AS sized JOIN assets USING (id) WHERE total <= ?",
                           {asJson(ids), largest, mostBytesOfAssets(largest)});
  QMap<QString, QByteArray> found;
  while (found.size() < ids.size() && rows.next()) {
    const QByteArray data = rows.value(1).toByteArray();
    if (data.size() <= largest) found[rows.value(0).toString()] = data;
  }
  return found;
}

AssetPiece assetPiece(SqlConnection& sql, const QString& id, qint64 offset, int size) {
  QSqlQuery row = sql.run("SELECT substr(data, ?, ?), length(data) FROM assets WHERE id = ?", {offset + 1, size, id});
  if (!row.next()) throw recordError(RecordError::AssetNotFound, "There is no such asset.");
  return {row.value(0).toByteArray(), row.value(1).toLongLong()};
}

}  // namespace record_sql
