#include "ui/common/helpers/texts.h"

#include <QFontMetricsF>
#include <QLocale>
#include <QRandomGenerator>
#include <QRegularExpression>

#include "services/app.h"
#include "services/language_manager.h"

QString localized(const QString& key, const QStringList& arguments) {
  static const QRegularExpression placeholder(R"(%(?:(\d+)\$)?@)");
  const QString format = tr(key);
  QString text;
  qsizetype copied = 0, next = 0;
  for (const auto& match : placeholder.globalMatch(format)) {
    const qsizetype index = match.hasCaptured(1) ? match.captured(1).toInt() - 1 : next++;
    text += format.sliced(copied, match.capturedStart() - copied) + arguments.value(index, match.captured());
    copied = match.capturedEnd();
  }
  return text + format.sliced(copied);
}

QString stringByTruncatingToWidth(const QString& text, double width, const QFont& font, bool ellipsize) {
  const auto beginning = [&](qsizetype count) {
    if (count >= text.size()) return text;
    if (count > 0 && text[count].isLowSurrogate()) --count;  // half a character is none
    return text.left(count) + (ellipsize ? "..." : "");
  };
  const QFontMetricsF metrics(font);
  if (metrics.horizontalAdvance(text) <= width) return text;
  qsizetype low = 0, high = text.size();
  while (low < high) {
    const qsizetype middle = (low + high) / 2;
    const double measured = metrics.horizontalAdvance(beginning(middle));
    if (measured == width) return beginning(middle);
    if (measured < width)
      low = middle + 1;
    else
      high = middle - 1;
  }
  return beginning(low);
}

QStringList words(const QString& text) { return text.simplified().split(' ', Qt::SkipEmptyParts); }

std::optional<QString> wordRange(const QString& text, qsizetype location, qsizetype length) {
  const QStringList all = words(text);
  if (location < 0 || length < 0 || location >= all.size() || length > all.size() - location) return {};
  return all.sliced(location, length).join(' ');
}

QString randomString(int length, RandomType type) {
  QString alphabet;
  if (type != RandomType::OnlyUppercasedLetters) alphabet += "abcdefghijklmnopqrstuvwxyz";
  if (type != RandomType::OnlyLowercasedLetters) alphabet += "ABCDEFGHIJKLMNOPQRSTUVWXYZ";
  if (type == RandomType::Full) alphabet += "0123456789";
  QString text;
  while (text.size() < length) text += alphabet[QRandomGenerator::system()->bounded(qint64(alphabet.size()))];
  return text;
}

std::optional<qint64> intValue(const QString& text) {
  static const QRegularExpression form(QRegularExpression::anchoredPattern("[+-]?[0-9]+"));
  bool fits = false;
  const qint64 value = text.toLongLong(&fits);
  return fits && form.match(text).hasMatch() ? std::optional(value) : std::nullopt;
}

QString formattedSize(const QByteArray& data, ByteUnit unit) {
  const double bytes = double(data.size());
  return unit == ByteUnit::Kilobytes ? decimalText(bytes / 1e3, 1) + " KB" : decimalText(bytes / 1e6, 1) + " MB";
}

static QLocale userLocale() {
  const QString chosen = LanguageManager::currentLanguageCode();
  return QLocale(chosen.isEmpty() ? app().device.languages.value(0, "en") : chosen);
}

QString decimalText(double value, int decimals) {
  QLocale locale = userLocale();
  locale.setNumberOptions(QLocale::OmitGroupSeparator);
  return locale.toString(value, 'f', decimals);
}

QString dateString(const QDateTime& date, const QString& format) {
  return userLocale().toString(date.toLocalTime(), format);
}
