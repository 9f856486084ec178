#include "sharing/upload/forms.h"

#include <QUuid>

QByteArray formEncoded(const FormValues& values) {
  QByteArrayList pairs;
  for (const auto& [name, value] : values)
    pairs << QUrl::toPercentEncoding(name) + '=' + QUrl::toPercentEncoding(value);
  return pairs.join('&');
}

FormValues formDecoded(const QByteArray& text) {
  FormValues values;
  for (QByteArray pair : text.trimmed().split('&'))
    if (const qsizetype equals = pair.replace('+', ' ').indexOf('='); equals > 0)
      values.append({QUrl::fromPercentEncoding(pair.left(equals)), QUrl::fromPercentEncoding(pair.mid(equals + 1))});
  return values;
}

QString valueOf(const FormValues& values, const QString& name) {
  const auto found = std::ranges::find(values, name, &FormValues::value_type::first);
  return found == values.end() ? QString() : found->second;
}

QList<FormPart> textParts(const FormValues& values) {
  QList<FormPart> parts;
  for (const auto& [name, value] : values) parts.append({name.toUtf8(), value.toUtf8()});
  return parts;
}

HttpRequest multipartPost(const QUrl& address, const QList<FormPart>& parts) {
  const QByteArray boundary = QUuid::createUuid().toByteArray(QUuid::Id128);
  QByteArray body;
  for (const FormPart& part : parts) {
    body += "--" + boundary + "\r\nContent-Disposition: form-data; name=\"" + part.name + '"';
    if (!part.fileName.isEmpty()) body += "; filename=\"" + part.fileName + '"';
    if (!part.type.isEmpty()) body += "\r\nContent-Type: " + part.type;
    body += "\r\n\r\n" + part.content + "\r\n";
  }
  body += "--" + boundary + "--\r\n";
  const HttpHeaders headers{{"Content-Type", "multipart/form-data; boundary=" + boundary}};
  return {.address = address, .method = "POST", .headers = headers, .body = body, .timeout = kPictureTimeout};
}
