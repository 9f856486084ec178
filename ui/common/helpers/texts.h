#pragma once
// Small helpers on texts, and texts for numbers.

#include <QDateTime>
#include <QFont>
#include <QStringList>
#include <optional>

// tr(key), with an argument in the place of each "%@" (or of "%1$@", "%2$@" …). An argument is never read as a format.
QString localized(const QString& key, const QStringList& arguments = {});

// The longest beginning that is about as wide as `width`: it may be one character wider.
QString stringByTruncatingToWidth(const QString& text, double width, const QFont& font, bool ellipsize);

QStringList words(const QString& text);
std::optional<QString> wordRange(const QString& text, qsizetype location, qsizetype length);

enum class RandomType { Full, OnlyLetters, OnlyLowercasedLetters, OnlyUppercasedLetters };
QString randomString(int length, RandomType type);  // fit for secrets

std::optional<qint64> intValue(const QString& text);  // a sign and digits, nothing else

// For the user to read, with the decimal mark of the chosen language. Never for a file or another program.
QString decimalText(double value, int decimals);

// Of a thousand bytes each, as files are measured.
enum class ByteUnit { Kilobytes, Megabytes };
QString formattedSize(const QByteArray& data, ByteUnit unit);
inline QString sizeInKB(const QByteArray& data) { return formattedSize(data, ByteUnit::Kilobytes); }
inline QString sizeInMB(const QByteArray& data) { return formattedSize(data, ByteUnit::Megabytes); }

QString dateString(const QDateTime& date, const QString& format);  // local time, in the user's language
