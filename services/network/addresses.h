#pragma once
// Rules for web addresses.

#include <QList>
#include <QUrl>

bool isLoopback(const QUrl& address);
bool isSafeAddress(const QUrl& address);          // https, or http that doesn't leave this computer
bool isSameOrigin(const QUrl& a, const QUrl& b);  // scheme, host and port
QString addressForLog(const QUrl& address);       // without password, query and fragment, where tokens travel

// `path` begins with a slash and follows the base's own; the query's values are encoded. An empty base stays empty.
QUrl addressBelow(const QUrl& base, const QString& path, const QList<std::pair<QString, QString>>& query = {});
