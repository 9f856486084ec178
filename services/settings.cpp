#include "services/settings.h"

#include <QDir>
#include <QFileInfo>
#include <QSettings>

#include "services/app.h"
#include "services/network/addresses.h"

namespace {

// The value in the form in which it is used, or nothing if it isn't of this kind.
std::optional<QString> checked(SettingKind kind, const QString& value) {
  switch (kind) {
    case SettingKind::Text:
      return value;
    case SettingKind::Address:
      if (isSafeAddress(QUrl(value, QUrl::StrictMode))) return value;
      break;
    case SettingKind::Path:
      if (value.startsWith("~/")) return QDir::cleanPath(QDir::homePath() + value.mid(1));
      if (value.startsWith('/')) return QDir::cleanPath(value);
      break;
    case SettingKind::Flag:
      if (value == "true" || value == "false") return value;
      break;
    case SettingKind::Number: {
      bool isNumber = false;
      if (value.toLongLong(&isNumber) >= 0 && isNumber) return value;
    }
  }
  return {};
}

const char* expected(SettingKind kind) {
  switch (kind) {
    case SettingKind::Address:
      return "an address that begins with https://";
    case SettingKind::Path:
      return "a path that begins with / or ~/";
    case SettingKind::Flag:
      return "true or false";
    case SettingKind::Number:
      return "a whole number";
    default:
      return "a text";
  }
}

// QSettings takes a value with commas for a list.
QString asText(const QVariant& value) { return value.toStringList().join(',').trimmed(); }

}  // namespace

Settings::Settings(App& app) : Settings(app.files.library + "/settings.ini") {}

Settings::Settings(QString file, std::vector<SettingKey> keys) : file_(std::move(file)), keys_(std::move(keys)) {}

void Settings::useFile(const QString& file) {
  file_ = file;
  values_.reset();
}

const SettingKey* Settings::find(const QString& key) const {
  const auto found = std::ranges::find_if(keys_, [&](const SettingKey& entry) { return key == entry.name; });
  return found == keys_.end() ? nullptr : &*found;
}

const SettingKey& Settings::known(const QString& key) const {
  const SettingKey* entry = find(key);
  if (!entry) qFatal("The setting \"%s\" isn't in the table of keys.", qPrintable(key));
  return *entry;
}

QMap<QString, QString>& Settings::values() {
  if (values_) return *values_;
  values_.emplace();
  if (!QFileInfo(file_).isFile()) return *values_;  // reading a pipe would never end

  // The lines name keys only: a value may be a credential.
  const QSettings stored(file_, QSettings::IniFormat);
  for (const QString& key : stored.allKeys()) {
    const SettingKey* entry = find(key);
    const QString value = asText(stored.value(key));
    if (!entry)
      qWarning("%s: there is no setting \"%s\"; it is ignored.", qPrintable(file_), qPrintable(key));
    else if (value.isEmpty())
      continue;
    else if (const auto good = checked(entry->kind, value))
      values_->insert(key, *good);
    else
      qWarning("%s: \"%s\" must be %s; it is ignored.", qPrintable(file_), qPrintable(key), expected(entry->kind));
  }
  if (stored.status() != QSettings::NoError) qWarning("%s: not all of it can be read.", qPrintable(file_));
  return *values_;
}

QString Settings::text(const QString& key) { return values().value(key, known(key).standard); }

std::optional<Error> Settings::set(const QString& key, const QString& value) {
  const SettingKind kind = known(key).kind;
  const auto good = value.isEmpty() ? value : checked(kind, value);
  if (!good) return Error{"Settings", 1, "\"" + key.toStdString() + "\" must be " + expected(kind) + "."};

  const Error unwritable{"Settings", 2, tr("The settings file can't be written.").toStdString()};
  if (const QFileInfo place(file_); place.exists() && !place.isFile()) return unwritable;
  QMap<QString, QString>& current = values();
  QSettings stored(file_, QSettings::IniFormat);
  if (value.isEmpty())
    stored.remove(key);
  else
    stored.setValue(key, value);
  stored.sync();
  if (stored.status() == QSettings::AccessError) return unwritable;

  if (value.isEmpty())
    current.remove(key);
  else
    current.insert(key, *good);
  changed(key);
  return {};
}

Settings& settings() { return app().shared<Settings>(); }
