#include "services/plist_limits.h"

#include <optional>

namespace {

constexpr int kDeepestInDoubt = 10000;          // what a stack still bears
constexpr quint64 kLargestExpanded = 64 << 20;  // bytes
constexpr quint64 kBytesOfObject = 64;

// Comments, quoted text and the like: what looks like a tag in them is none.
bool mayHideTags(QByteArrayView tag) {
  return tag.startsWith("!--") || tag.contains('[') || tag.contains('<') || tag.count('"') % 2 != 0 ||
         (tag.startsWith('?') && !tag.endsWith('?'));
}

// Once tags may be hidden, nothing is believed to end any more. That needs no second parser to agree with the first.
bool isShallowXml(const QByteArray& data) {
  int depth = 0;
  bool inDoubt = false;
  for (qsizetype at = data.indexOf('<'); at >= 0; at = data.indexOf('<', at + 1)) {
    QByteArrayView tag = QByteArrayView(data).sliced(at + 1);
    if (!inDoubt) {
      const QByteArrayView toItsEnd = tag.first(std::max<qsizetype>(0, tag.indexOf('>')));
      inDoubt = mayHideTags(toItsEnd);
      if (!inDoubt) tag = toItsEnd;
    }
    if (tag.startsWith("array") || tag.startsWith("dict")) {
      if (inDoubt || !tag.endsWith('/')) ++depth;
    } else if (!inDoubt && depth > 0 && (tag.startsWith("/array") || tag.startsWith("/dict"))) {
      --depth;
    }
    if (depth > (inDoubt ? kDeepestInDoubt : kDeepestPlist)) return false;
  }
  return true;
}

// Walks the objects as the library would, until they have cost too much.
class BinaryWalk {
 public:
  explicit BinaryWalk(QByteArrayView data) : data_(data) {}

  bool isWithinLimits() {
    constexpr quint64 kTrailer = 32;
    if (size() < kTrailer) return false;
    const quint64 trailer = size() - kTrailer;
    offsetWidth_ = *number(trailer + 6, 1);
    referenceWidth_ = *number(trailer + 7, 1);
    count_ = *number(trailer + 8, 8);
    table_ = *number(trailer + 24, 8);
    return count_ < size() && table_ < size() && visit(*number(trailer + 16, 8), 0);
  }

 private:
  enum Kind { Data = 0x4, Ascii = 0x5, Utf16 = 0x6, Array = 0xa, Set = 0xc, Dictionary = 0xd };
  static constexpr quint64 kLengthFollows = 0xf;

  quint64 size() const { return quint64(data_.size()); }

  std::optional<quint64> number(quint64 at, quint64 width) const {
    if (width < 1 || width > 8 || at > size() || width > size() - at) return {};
    quint64 value = 0;
    for (char byte : data_.sliced(qsizetype(at), qsizetype(width))) value = value << 8 | uchar(byte);
    return value;
  }

  bool spend(quint64 bytes) { return (spent_ += bytes) <= kLargestExpanded; }

  bool hasNul(quint64 utf16, quint64 length) const {
    for (quint64 i = 0; i < length; ++i)
      if (number(utf16 + 2 * i, 2) == quint64(0)) return true;
    return false;
  }

  bool visit(quint64 object, int depth, bool isKey = false) {
    if (object >= count_ || depth > kDeepestPlist || !spend(kBytesOfObject)) return false;
    const auto offset = number(table_ + object * offsetWidth_, offsetWidth_);
    const auto marker = offset ? number(*offset, 1) : std::nullopt;
    if (!marker) return false;
    const quint64 kind = *marker >> 4;
    const bool isContainer = kind == Array || kind == Set || kind == Dictionary;
    if (!isContainer && kind != Data && kind != Ascii && kind != Utf16) return true;

    quint64 at = *offset + 1;
    std::optional<quint64> length = *marker & 0xf;
    if (length == kLengthFollows) {
      const quint64 width = quint64(1) << (number(at, 1).value_or(0) & 0xf);
      length = number(at + 1, width);
      at += 1 + width;
    }
    if (!length || *length > size()) return false;
    // The library ends the process when such a key is longer than its C text.
    if (!isContainer) return spend(*length) && !(isKey && kind == Utf16 && hasNul(at, *length));
    const quint64 keys = kind == Dictionary ? *length : 0;
    for (quint64 i = 0; i < keys + *length; ++i) {
      const auto child = number(at + i * referenceWidth_, referenceWidth_);
      if (!child || !visit(*child, depth + 1, i < keys)) return false;
    }
    return true;
  }

  QByteArrayView data_;
  quint64 offsetWidth_ = 0, referenceWidth_ = 0, count_ = 0, table_ = 0, spent_ = 0;
};

}  // namespace

bool isPlistWithinLimits(const QByteArray& data) {
  return data.startsWith("bplist00") ? BinaryWalk(data).isWithinLimits() : isShallowXml(data);
}
