#pragma once
// The desktop's wastebasket in a scratch folder. It is the home's if that is the same disk.

#include <QTemporaryDir>
#include <map>

class Wastebasket {
 public:
  Wastebasket() {
    for (const char* name : {"HOME", "XDG_DATA_HOME"}) {
      before_[name] = qgetenv(name);
      qputenv(name, home.path().toUtf8());
    }
  }
  ~Wastebasket() {
    for (const auto& [name, value] : before_) value.isNull() ? qunsetenv(name) : qputenv(name, value);
  }
  QString at(const QString& file) const { return home.filePath("Trash/files/" + file); }

  QTemporaryDir home;

 private:
  std::map<const char*, QByteArray> before_;
};
