#include "sharing/upload/oauth_signature.h"

#include <QDateTime>
#include <QMessageAuthenticationCode>
#include <QUuid>

namespace {

QByteArray escaped(const QString& text) { return QUrl::toPercentEncoding(text); }

QByteArray baseString(const HttpRequest& request, FormValues values) {
  std::ranges::sort(values, {}, [](const auto& pair) { return std::pair(escaped(pair.first), escaped(pair.second)); });
  QUrl address = request.address;
  if (address.port() == (address.scheme() == "https" ? 443 : 80)) address.setPort(-1);
  return request.method + '&' + address.toEncoded().toPercentEncoding() + '&' + formEncoded(values).toPercentEncoding();
}

}  // namespace

HttpRequest signedWith(const OAuthSignature& signature, HttpRequest request) {
  FormValues header = signature.protocol;
  header += FormValues{{"oauth_consumer_key", signature.consumer.key},
                       {"oauth_nonce", QUuid::createUuid().toString(QUuid::Id128)},
                       {"oauth_signature_method", "HMAC-SHA1"},
                       {"oauth_timestamp", QString::number(QDateTime::currentSecsSinceEpoch())},
                       {"oauth_version", "1.0"}};
  if (!signature.token.key.isEmpty()) header.append({"oauth_token", signature.token.key});

  const QByteArray key = escaped(signature.consumer.secret) + '&' + escaped(signature.token.secret);
  const QByteArray code =
      QMessageAuthenticationCode::hash(baseString(request, header + signature.body), key, QCryptographicHash::Sha1);
  header.append({"oauth_signature", QString::fromLatin1(code.toBase64())});

  QByteArrayList fields;
  for (const auto& [name, value] : header) fields << escaped(name) + "=\"" + escaped(value) + '"';
  request.headers["Authorization"] = "OAuth " + fields.join(", ");
  return request;
}
