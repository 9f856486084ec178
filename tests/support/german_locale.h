#pragma once
// German words, and decimals with a comma, for this process and those that it starts. Most machines only know that
// language once somebody has generated it.

#include <QProcess>
#include <QTemporaryDir>
#include <clocale>

class GermanLocale {
 public:
  static constexpr const char* kName = "de_DE.UTF-8";

  explicit GermanLocale(int category) : category_(category), before_(std::setlocale(category, nullptr)) {
    QProcess::execute("localedef", {"-i", "de_DE", "-f", "UTF-8", folder_.filePath(kName)});
    QFile::setPermissions(folder_.path(), QFile::permissions(folder_.path()) | QFile::ReadOther | QFile::ExeOther);
    qputenv("LOCPATH", folder_.path().toUtf8());
    if (!std::setlocale(category, kName)) qFatal("This system knows no German: run tools/setup test");
  }
  ~GermanLocale() {
    std::setlocale(category_, before_.c_str());
    qunsetenv("LOCPATH");
  }
  GermanLocale(const GermanLocale&) = delete;

 private:
  int category_;
  std::string before_;
  QTemporaryDir folder_;
};
