#pragma once
// zlib on whole blocks of bytes. Empty data stay empty; nothing is the answer to any error. Safe on worker threads.

#include <QByteArray>
#include <optional>

inline constexpr qsizetype kLargestInflated = 1 << 30;  // bytes; a small stream can stand for any number

std::optional<QByteArray> zlibDeflate(const QByteArray& data);
std::optional<QByteArray> gzipDeflate(const QByteArray& data);
std::optional<QByteArray> zlibInflate(const QByteArray& data, qsizetype largest = kLargestInflated);
std::optional<QByteArray> gzipInflate(const QByteArray& data, qsizetype largest = kLargestInflated);  // zlib's, too

quint32 crc32(const QByteArray& data);
