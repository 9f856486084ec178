#pragma once
// Addresses: what the user may set in ~/.config/quillora/settings.ini, for outside services (the preferences are
// QuilloraInfoSettings, the brushes' own values QuilloraSettings): every address, client identifier and path. A new key
// is one line in settings_keys.cpp and one in docs/settings.md; a test compares the two. Main thread only: workers are
// given the values.

#include <QMap>
#include <QString>
#include <QUrl>
#include <optional>
#include <vector>

#include "services/base.h"

class App;

enum class SettingKind {
  Text,
  Address,  // https, or http on loopback
  Path,     // absolute; "~/" is the user's home
  Flag,     // true or false
  Number    // whole, not negative
};

struct SettingKey {
  const char* name;  // "group/key"
  SettingKind kind;
  const char* standard = "";  // while the file has no good value
};
const std::vector<SettingKey>& settingKeys();

class Settings {
 public:
  explicit Settings(App& app);  // in the app's own folders, until it is told another file
  explicit Settings(QString file, std::vector<SettingKey> keys = settingKeys());

  QString file() const { return file_; }
  void useFile(const QString& file);  // it is read when the first value is asked for

  // Asking for a key that isn't in the table is a fault of the program, and stops it.
  QString text(const QString& key);  // of any kind; empty: not set
  QUrl address(const QString& key) { return QUrl(text(key)); }
  bool flag(const QString& key) { return text(key) == "true"; }
  qint64 number(const QString& key) { return text(key).toLongLong(); }
  bool isSet(const QString& key) { return !text(key).isEmpty(); }

  // Checked, then written to the file at once. An empty value takes the key out.
  [[nodiscard]] std::optional<Error> set(const QString& key, const QString& value);
  Signal<QString> changed;  // the key

 private:
  const SettingKey* find(const QString& key) const;
  const SettingKey& known(const QString& key) const;
  QMap<QString, QString>& values();

  QString file_;
  std::vector<SettingKey> keys_;
  std::optional<QMap<QString, QString>> values_;
};

Settings& settings();  // of the current app
