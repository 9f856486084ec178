#pragma once
// Bytes as text and as frames. A decoder answers nothing for what isn't valid.

#include <QByteArray>
#include <QString>
#include <optional>

inline QString base64Encoding(const QByteArray& data) { return QString::fromLatin1(data.toBase64()); }
std::optional<QByteArray> dataWithBase64EncodedString(const QString& text);  // skips white space, and "=" anywhere

QString base32String(const QByteArray& data);  // RFC 4648, without padding
std::optional<QByteArray> dataWithBase32String(const QString& text);

// Consistent overhead byte stuffing. A frame ends in a zero; decoded, the bytes are followed by two.
QByteArray encodeCOBS(const QByteArray& data);
QByteArray decodeCOBS(const QByteArray& data);

struct ByteRange {
  qsizetype location, length;
  bool operator==(const ByteRange&) const = default;
};
std::optional<ByteRange> rangeOfNullTerminatedBytesFrom(const QByteArray& data, qsizetype start);
