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

inline constexpr qint64 kMostReceivedOfAssets = 100 << 20;  // they travel as text, twice as long
QMap<QString, QByteArray> assets(SqlConnection& sql, const QStringList& ids, qint64 largest);
struct AssetPiece {
  QByteArray data;
  qint64 wholeSize = 0;
};
AssetPiece assetPiece(SqlConnection& sql, const QString& id, qint64 offset, int size);

}  // namespace record_sql
