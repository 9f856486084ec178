#include "ui/common/helpers/utilities.h"

#include <QDir>
#include <QFontDatabase>
#include <cstdio>

#include "services/app.h"

QString KWUtilities::osVersion() { return app().device.systemVersion; }

void KWUtilities::printFonts() {
  for (const QString& family : QFontDatabase::families()) {
    std::printf("family: %s\n", qUtf8Printable(family));
    for (const QString& style : QFontDatabase::styles(family))
      std::printf("font: %s\n", qUtf8Printable(family + ' ' + style));
  }
}

QStringList KWUtilities::fontURLs() {
  QStringList paths;
  for (const QFileInfo& file : QDir(app().bundle.root() + "/fonts").entryInfoList({"*.ttf"}, QDir::Files))
    paths.append(file.filePath());
  return paths;
}

QStringList KWUtilities::loadFonts() {
  const QStringList paths = fontURLs();
  for (const QString& path : paths) registerFont(path);
  return paths;
}

void KWUtilities::registerFont(const QString& path) {
  if (QFontDatabase::addApplicationFont(path) < 0)
    std::printf("error %s - It can't be read as a font.\n", qUtf8Printable(path));
  else
    std::printf("Loaded : %s\n", qUtf8Printable(QFileInfo(path).fileName()));
}

void KWUtilities::measure(const Block& block, std::function<void(double)> result) {
  block([start = loop().now(), result = std::move(result)] { result(loop().now() - start); });
}

void KWUtilities::measure(const QString& name, const Block& block) {
  measure(block, [name](double seconds) { std::printf("%s - time: %f\n", qUtf8Printable(name), seconds); });
}
