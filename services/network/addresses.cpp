#include "services/network/addresses.h"

#include <QHostAddress>

namespace {
int portOf(const QUrl& address) { return address.port(address.scheme() == "https" ? 443 : 80); }
}  // namespace

bool isLoopback(const QUrl& address) {
  return address.host() == "localhost" || QHostAddress(address.host()).isLoopback();
}

bool isSafeAddress(const QUrl& address) {
  if (!address.isValid() || address.host().isEmpty()) return false;
  return address.scheme() == "https" || (address.scheme() == "http" && isLoopback(address));
}

bool isSameOrigin(const QUrl& a, const QUrl& b) {
  return a.scheme() == b.scheme() && a.host() == b.host() && portOf(a) == portOf(b);
}

QString addressForLog(const QUrl& address) {
  return address.toString(QUrl::RemoveUserInfo | QUrl::RemoveQuery | QUrl::RemoveFragment);
}

QUrl addressBelow(const QUrl& base, const QString& path, const QList<std::pair<QString, QString>>& query) {
  if (base.isEmpty()) return {};
  QUrl address = base;
  address.setPath((base.path().endsWith('/') ? base.path().chopped(1) : base.path()) + path);
  QStringList items;
  for (const auto& [name, value] : query) items << name + '=' + QString::fromLatin1(QUrl::toPercentEncoding(value));
  if (!items.isEmpty()) address.setQuery(items.join('&'));
  return address;
}
