#include "services/data/encodings.h"

#include <QRegularExpression>

namespace {

constexpr QLatin1String kBase32Alphabet("ABCDEFGHIJKLMNOPQRSTUVWXYZ234567");
constexpr uchar kFullBlock = 255;  // the code of 254 bytes that no zero follows

}  // namespace

std::optional<QByteArray> dataWithBase64EncodedString(const QString& text) {
  static const QRegularExpression skipped(R"([\s=])");
  const QByteArray digits = QString(text).remove(skipped).toLatin1();
  if (digits.size() % 4 == 1) return {};
  const auto decoded = QByteArray::fromBase64Encoding(digits, QByteArray::AbortOnBase64DecodingErrors);
  return decoded ? std::optional(*decoded) : std::nullopt;
}

QString base32String(const QByteArray& data) {
  QString text;
  unsigned bits = 0;
  int count = 0;
  for (char byte : data) {
    bits = bits << 8 | uchar(byte);
    for (count += 8; count >= 5; count -= 5) text += kBase32Alphabet[bits >> (count - 5) & 31];
  }
  if (count > 0) text += kBase32Alphabet[bits << (5 - count) & 31];
  return text;
}

std::optional<QByteArray> dataWithBase32String(const QString& text) {
  QByteArray data;
  unsigned bits = 0;
  int count = 0;
  for (char digit : text.toLatin1().toUpper()) {
    const qsizetype value = kBase32Alphabet.indexOf(QLatin1Char(digit));
    if (value < 0) return {};
    bits = bits << 5 | unsigned(value);
    if ((count += 5) < 8) continue;
    count -= 8;
    data += char(bits >> count);
    bits &= (1u << count) - 1;
  }
  return count < 5 && bits == 0 ? std::optional(data) : std::nullopt;  // what is left over fills a digit, with zeros
}

QByteArray encodeCOBS(const QByteArray& data) {
  if (data.isEmpty()) return data;
  QByteArray frame;
  for (const QByteArray& run : data.split('\0')) {
    qsizetype done = 0;
    for (; run.size() - done >= kFullBlock - 1; done += kFullBlock - 1)
      frame += char(kFullBlock) + run.sliced(done, kFullBlock - 1);
    frame += char(run.size() - done + 1) + run.sliced(done);
  }
  return frame + '\0';
}

QByteArray decodeCOBS(const QByteArray& data) {
  QByteArray bytes;
  for (qsizetype at = 0; at < data.size();) {
    const int code = std::max<int>(1, uchar(data[at]));
    bytes += data.mid(at + 1, code - 1);
    if (code != kFullBlock) bytes += '\0';
    at += code;
  }
  return bytes;
}

std::optional<ByteRange> rangeOfNullTerminatedBytesFrom(const QByteArray& data, qsizetype start) {
  const qsizetype end = start < 0 ? -1 : data.indexOf('\0', start);
  return end < 0 ? std::nullopt : std::optional(ByteRange{start, end - start});
}
