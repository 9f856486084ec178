#include "services/plist.h"

#include <locale.h>
#include <plist/plist.h>

#include <QDateTime>
#include <cmath>
#include <cstdlib>
#include <memory>

#include "services/plist_limits.h"
#include "services/regular_file.h"

namespace {

constexpr qint64 kPlistEpoch = 978307200;   // 2001-01-01 in seconds since 1970
constexpr qint64 kLongestPlist = 16 << 20;  // bytes

struct Free {
  void operator()(plist_t node) const { plist_free(node); }
  void operator()(char* text) const { std::free(text); }
};
using Node = std::unique_ptr<void, Free>;
using Text = std::unique_ptr<char, Free>;

// The library reads "0.5" as the user's language would: where that has a decimal comma, it is 0.
class DecimalPoints {
 public:
  DecimalPoints() : before_(uselocale(plain())) {}
  ~DecimalPoints() { uselocale(before_); }
  DecimalPoints(const DecimalPoints&) = delete;

 private:
  static locale_t plain() {
    static const locale_t locale = newlocale(LC_ALL_MASK, "C", nullptr);
    return locale;
  }
  const locale_t before_;  // of this thread
};

QVariant fromNode(plist_t node, int depth) {
  switch (plist_get_node_type(node)) {
    case PLIST_BOOLEAN: {
      uint8_t value = 0;
      plist_get_bool_val(node, &value);
      return value != 0;
    }
    case PLIST_UINT: {
      uint64_t value = 0;
      plist_get_uint_val(node, &value);
      return qint64(value);  // negative ones come as unsigned, too
    }
    case PLIST_REAL: {
      double value = 0;
      plist_get_real_val(node, &value);
      return std::isfinite(value) ? value : 0;  // no reader expects a number that isn't equal to itself
    }
    case PLIST_STRING: {
      uint64_t length = 0;
      const char* text = plist_get_string_ptr(node, &length);
      return QString::fromUtf8(text, qsizetype(length));
    }
    case PLIST_DATA: {
      uint64_t length = 0;
      const char* data = plist_get_data_ptr(node, &length);
      return QByteArray(data, qsizetype(length));
    }
    case PLIST_DATE: {
      int32_t seconds = 0, microseconds = 0;
      plist_get_date_val(node, &seconds, &microseconds);
      return QDateTime::fromMSecsSinceEpoch((kPlistEpoch + seconds) * 1000 + microseconds / 1000, Qt::UTC);
    }
    case PLIST_ARRAY: {
      QVariantList list;
      if (depth == kDeepestPlist) return list;
      plist_array_iter iterator = nullptr;
      plist_array_new_iter(node, &iterator);
      std::unique_ptr<void, void (*)(void*)> freed(iterator, std::free);
      for (;;) {
        plist_t item = nullptr;
        plist_array_next_item(node, iterator, &item);
        if (!item) return list;
        list.append(fromNode(item, depth + 1));
      }
    }
    case PLIST_DICT: {
      QVariantMap map;
      if (depth == kDeepestPlist) return map;
      plist_dict_iter iterator = nullptr;
      plist_dict_new_iter(node, &iterator);
      std::unique_ptr<void, void (*)(void*)> freed(iterator, std::free);
      for (;;) {
        char* key = nullptr;
        plist_t value = nullptr;
        plist_dict_next_item(node, iterator, &key, &value);
        Text owned(key);
        if (!value) break;
        map.insert(QString::fromUtf8(key), fromNode(value, depth + 1));
      }
      return map;
    }
    default:
      return {};
  }
}

plist_t toNode(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::Bool:
      return plist_new_bool(value.toBool());
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Short:
    case QMetaType::UShort:
      return plist_new_uint(uint64_t(value.toLongLong()));
    case QMetaType::Float:
    case QMetaType::Double:
      return plist_new_real(value.toDouble());
    case QMetaType::QByteArray: {
      QByteArray data = value.toByteArray();
      return plist_new_data(data.constData(), uint64_t(data.size()));
    }
    case QMetaType::QDateTime: {
      qint64 milliseconds = value.toDateTime().toMSecsSinceEpoch() - kPlistEpoch * 1000;
      qint64 seconds = milliseconds / 1000 - (milliseconds % 1000 < 0);
      return plist_new_date(int32_t(seconds), int32_t((milliseconds - seconds * 1000) * 1000));
    }
    case QMetaType::QVariantMap: {
      plist_t node = plist_new_dict();
      const QVariantMap map = value.toMap();
      for (auto [key, item] : map.asKeyValueRange())
        if (plist_t child = toNode(item)) plist_dict_set_item(node, key.toUtf8().constData(), child);
      return node;
    }
    case QMetaType::QStringList:
    case QMetaType::QVariantList: {
      plist_t node = plist_new_array();
      for (const QVariant& item : value.toList())
        if (plist_t child = toNode(item)) plist_array_append_item(node, child);
      return node;
    }
    default:
      return value.canConvert<QString>() ? plist_new_string(value.toString().toUtf8().constData()) : nullptr;
  }
}

}  // namespace

QVariant readPlist(const QByteArray& data) {
  if (data.isEmpty() || data.size() > kLongestPlist || !isPlistWithinLimits(data)) return {};
  const DecimalPoints points;
  plist_t root = nullptr;
  const auto length = uint32_t(data.size());
  if (plist_is_binary(data.constData(), length))
    plist_from_bin(data.constData(), length, &root);
  else
    plist_from_xml(data.constData(), length, &root);
  Node owned(root);
  return root ? fromNode(root, 0) : QVariant();
}

QByteArray writePlist(const QVariant& value, bool binary) {
  Node root(toNode(value));
  if (!root) return {};
  const DecimalPoints points;
  char* bytes = nullptr;
  uint32_t length = 0;
  if (binary)
    plist_to_bin(root.get(), &bytes, &length);
  else
    plist_to_xml(root.get(), &bytes, &length);
  Text owned(bytes);
  return QByteArray(bytes, qsizetype(length));
}

QVariant readPlistFile(const QString& path) { return readPlist(readRegularFile(path, kLongestPlist)); }
