#pragma once
// Records in SQL: the same statements for a file and for a server, with bound values only.

#include "services/cloud/sql_connection.h"

namespace record_sql {

QString signIn(SqlConnection& sql);

RecordPage page(SqlConnection& sql, const RecordQuery& query);
qint64 count(SqlConnection& sql, const RecordQuery& query);
Record fetch(SqlConnection& sql, const QString& type, const QString& id, const QStringList& keys);
Record save(SqlConnection& sql, Record record);
void remove(SqlConnection& sql, const QString& type, const QString& id);

// The smallest first, until they are too many bytes for one answer.
QMap<QString, QByteArray> assets(SqlConnection& sql, const QStringList& ids, qint64 largest);
constexpr qint64 mostBytesOfAssets(qint64 largest) { return std::min<qint64>(largest + (16 << 20), 40 << 20); }
struct AssetPiece {
  QByteArray data;
  qint64 wholeSize = 0;
};
AssetPiece assetPiece(SqlConnection& sql, const QString& id, qint64 offset, int size);

}  // namespace record_sql
