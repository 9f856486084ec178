#include "services/memory_watch.h"

#include <QFile>
#include <QRegularExpression>
#include <optional>

#include "services/app.h"
#include "services/memory_pages.h"

namespace {

constexpr double kBetweenLooks = 5, kAfterWarning = 60;  // seconds
constexpr qint64 kAlwaysEnough = 1 << 20;                // kB
constexpr qint64 kLeastPercent = 10;

std::optional<qint64> kilobytes(const QString& report, const QString& name) {
  const auto line =
      QRegularExpression('^' + name + R"(:\s*(\d+) kB)", QRegularExpression::MultilineOption).match(report);
  return line.hasMatch() ? std::optional(line.captured(1).toLongLong()) : std::nullopt;
}

void warn() {
  app().memoryLow();
  returnFreeMemory();
}

}  // namespace

bool isMemoryLow(const QString& report) {
  QFile file(report);
  if (!file.open(QIODevice::ReadOnly)) return false;
  const QString text = QString::fromLatin1(file.readAll());
  const auto total = kilobytes(text, "MemTotal"), available = kilobytes(text, "MemAvailable");
  return total && available && *available < std::min(kAlwaysEnough, *total / 100 * kLeastPercent);
}

MemoryWatch::MemoryWatch(QString report) : report_(std::move(report)) {
  app().didEnterBackground.connect(this, "memory", [] { warn(); });
  lookIn(kBetweenLooks);
}

void MemoryWatch::lookIn(double seconds) {
  loop().after(seconds, this, "look", [this] {
    const bool low = isMemoryLow(report_);
    lookIn(low ? kAfterWarning : kBetweenLooks);
    if (low) warn();
  });
}
