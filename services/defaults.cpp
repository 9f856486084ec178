#include "services/defaults.h"

#include <QFile>
#include <QFileInfo>
#include <QMutex>

#include "services/files.h"
#include "services/loop.h"
#include "services/plist.h"

namespace {

constexpr double kWriteDelay = 0.5;  // seconds; gathers changes that come together

// Numbers take the widths that a stored file gives back, so that a value is equal to itself after a restart.
QVariant asStored(const QVariant& value) {
  switch (value.typeId()) {
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::ULongLong:
    case QMetaType::Short:
    case QMetaType::UShort:
      return value.toLongLong();
    case QMetaType::Float:
      return value.toDouble();
    default:
      return value;
  }
}

}  // namespace

// Written by workers and by synchronize(); the newest state wins, whoever comes last.
struct Defaults::File {
  QString path;
  QMutex mutex;
  int asked = 0, written = 0;

  void write(int number, const QVariantMap& values) {
    QMutexLocker lock(&mutex);
    if (number <= written) return;
    if (Files::writeWhole(path, writePlist(values)))
      written = number;
    else
      qWarning("The settings could not be written to %s", qPrintable(path));
  }
};

Defaults::Defaults(Loop& loop, QString file) : loop_(loop), file_(std::make_shared<File>()) {
  file_->path = std::move(file);
  if (!QFileInfo::exists(file_->path)) return;
  QVariant stored = readPlistFile(file_->path);
  if (stored.typeId() == QMetaType::QVariantMap) {
    values_ = stored.toMap();
    return;
  }
  // The next write would replace them, and with them what could still be rescued.
  const QString aside = file_->path + ".damaged";
  QFile::remove(aside);
  QFile::rename(file_->path, aside);
  qWarning("The settings are damaged; their file is now %s", qPrintable(aside));
}

QVariant Defaults::value(const QString& key) const { return values_.value(key); }
bool Defaults::boolForKey(const QString& key) const { return value(key).toBool(); }
qint64 Defaults::integerForKey(const QString& key) const { return value(key).toLongLong(); }
double Defaults::doubleForKey(const QString& key) const { return value(key).toDouble(); }
QString Defaults::stringForKey(const QString& key) const { return value(key).toString(); }

void Defaults::set(const QString& key, const QVariant& value) {
  if (!value.isValid()) return remove(key);
  QVariant next = asStored(value), old = values_.value(key);
  if (old.metaType() == next.metaType() && old == next) return;
  values_[key] = next;
  valueChanged(key);
}

void Defaults::remove(const QString& key) {
  if (values_.remove(key)) valueChanged(key);
}

void Defaults::valueChanged(const QString& key) {
  if (!dirty_ && !file_->path.isEmpty()) {
    dirty_ = true;
    loop_.after(kWriteDelay, nullptr, nullptr, [this] {
      if (!std::exchange(dirty_, false)) return;
      loop_.work(Priority::Low,
                 [file = file_, number = ++file_->asked, values = values_] { file->write(number, values); });
    });
  }
  unannounced_.append(key);
  if (std::exchange(announcing_, true)) return;
  while (!unannounced_.isEmpty()) changed(std::exchange(unannounced_, {}));
  announcing_ = false;
}

void Defaults::synchronize() {
  if (file_->path.isEmpty() || (!dirty_ && file_->asked == 0)) return;
  dirty_ = false;
  file_->write(++file_->asked, values_);
}
