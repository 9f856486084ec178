#pragma once
// The two ways in which HTTP carries a form.

#include <QList>
#include <QString>

#include "services/network/network.h"

using FormValues = QList<std::pair<QString, QString>>;

QByteArray formEncoded(const FormValues& values);  // "a=1&b=2"; all but the unreserved characters are escaped
FormValues formDecoded(const QByteArray& text);
QString valueOf(const FormValues& values, const QString& name);

inline constexpr double kPictureTimeout = 90;  // seconds: services look at a picture before they answer

struct FormPart {
  QByteArray name, content;
  QByteArray type, fileName;  // none for a text
};

QList<FormPart> textParts(const FormValues& values);
HttpRequest multipartPost(const QUrl& address, const QList<FormPart>& parts);  // RFC 7578
