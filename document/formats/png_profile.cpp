#include "document/formats/png_profile.h"

#include <QtEndian>
#include <array>

#include "services/data/compression.h"

QByteArray colorProfileOfPng(QIODevice& png) {
  constexpr qint64 kSignature = 8, kLargestProfile = 1 << 24, kChecksum = 4;
  const qint64 place = png.pos();
  QByteArray profile;
  std::array<char, 8> head{};  // of a chunk: its length and its name
  for (qint64 next = kSignature; png.seek(next) && png.read(head.data(), head.size()) == qint64(head.size());) {
    const qint64 length = qFromBigEndian<quint32>(head.data());
    const QByteArrayView name(head.data() + 4, 4);
    if (name == "IDAT") break;  // a profile comes before the pixels
    if (name == "iCCP") {
      constexpr qsizetype kMethod = 1;  // a byte after the profile's name
      const QByteArray data = png.read(std::min(length, kLargestProfile));
      const qsizetype end = data.indexOf('\0') + 1;
      profile = zlibInflate(data.sliced(std::min(end + kMethod, data.size())), kLargestProfile).value_or(QByteArray());
      break;
    }
    next += qint64(head.size()) + length + kChecksum;
  }
  png.seek(place);
  return profile;
}
