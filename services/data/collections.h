#pragma once
// Maps over lists and dictionaries. A block is called once for each entry; an invalid value stands for "none".

#include <QVariantMap>

template <class T, class Block>
QList<T> collect(QList<T> list, Block keeps) {
  list.removeIf([&](const T& element) { return !keeps(element); });
  return list;
}

template <class Block>  // takes key and value
QVariantMap mapKeyValues(QVariantMap dictionary, Block block) {
  for (auto [key, value] : dictionary.asKeyValueRange()) value = block(key, std::as_const(value));
  return dictionary;
}

template <class Block>  // takes the value
QVariantMap mapValues(const QVariantMap& dictionary, Block block) {
  return mapKeyValues(dictionary, [&](const QString&, const QVariant& value) { return block(value); });
}

template <class Block>  // takes key and value
QVariantList map(const QVariantMap& dictionary, Block block) {
  return mapKeyValues(dictionary, block).values();
}

template <class Block>
QVariantList compactMap(const QVariantMap& dictionary, Block block) {
  return collect(map(dictionary, block), [](const QVariant& result) { return result.isValid(); });
}

template <class Block>
QVariantMap compactMapValues(const QVariantMap& dictionary, Block block) {
  QVariantMap results = mapValues(dictionary, block);
  results.removeIf([](QVariantMap::iterator entry) { return !entry->isValid(); });
  return results;
}
