#include "services/bundle.h"

#include <QCoreApplication>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QRegularExpression>

#include "services/app.h"
#include "services/plist.h"

namespace {

QString besideTheProgram() {
  QString program = QCoreApplication::applicationDirPath();
  for (const char* place : {"/assets", "/../assets"})  // developers' programs and tests lie one folder deeper
    if (QFileInfo::exists(program + place)) return QDir::cleanPath(program + place);
  return program + "/assets";
}

// Lines of the form "key" = "text"; with \" and \n inside a text. Everything else is a comment.
void readTable(const QString& path, QHash<QString, QString>& into) {
  QFile file(path);
  if (!file.open(QIODevice::ReadOnly)) return;
  static const QRegularExpression line(R"--(^\s*"((?:[^"\\]|\\.)*)"\s*=\s*"((?:[^"\\]|\\.)*)"\s*;)--",
                                       QRegularExpression::MultilineOption);
  auto plain = [](QString text) { return text.replace("\\n", "\n").replace("\\\"", "\"").replace("\\\\", "\\"); };
  for (const auto& match : line.globalMatch(QString::fromUtf8(file.readAll())))
    into.insert(plain(match.captured(1)), plain(match.captured(2)));
}

}  // namespace

Bundle::Bundle(QString root) : root_(root.isEmpty() ? besideTheProgram() : std::move(root)) {
  QSet<QString> twice;
  QDirIterator files(root_, QDir::Files, QDirIterator::Subdirectories);
  while (files.hasNext()) {
    QString path = files.next();
    if (path.contains(".lproj/")) continue;
    if (byFileName_.contains(files.fileName())) twice.insert(files.fileName());
    byFileName_.insert(files.fileName(), path);
  }
  for (const QString& name : twice) byFileName_.remove(name);  // which one is meant nobody could say
  readTable(root_ + "/colors.strings", colors_);
  info_ = readPlistFile(root_ + "/Info.plist").toMap();
}

QString Bundle::path(const QString& name, const QString& type, const QString& folder) const {
  QString wanted = type.isEmpty() ? name : name + "." + type;
  if (!folder.isEmpty()) wanted = folder + "/" + wanted;
  wanted = QDir::cleanPath(wanted);
  if (wanted.startsWith("assets/")) wanted = wanted.mid(7);
  if (name.isEmpty() || wanted.startsWith("..") || QDir::isAbsolutePath(wanted)) return {};
  if (QString exact = root_ + "/" + wanted; QFileInfo::exists(exact)) return exact;
  return byFileName_.value(QFileInfo(wanted).fileName());
}

QVariant Bundle::info(const QString& key) const { return info_.value(key); }

QColor Bundle::color(const QString& name) const {
  QColor color(colors_.value(name));
  if (!color.isValid()) qWarning("There is no colour named \"%s\"", qPrintable(name));
  return color;
}

const Bundle::Table& Bundle::texts(const QString& language) const {
  auto known = texts_.find(language);
  if (known == texts_.end()) {
    known = texts_.insert(language, {});
    QDir folder(root_ + "/" + language + ".lproj");
    for (const QString& name : folder.entryList({"*.strings"})) readTable(folder.filePath(name), *known);
  }
  return *known;
}

bool Bundle::hasLanguage(const QString& code) const {
  return !code.isEmpty() && QFileInfo::exists(root_ + "/" + code + ".lproj");
}

QString Bundle::text(const QString& key) const {
  QStringList languages = hasLanguage(language_) ? QStringList{language_} : preferred_;
  for (QString language : languages) {
    while (!hasLanguage(language) && language.contains('-')) language.truncate(language.lastIndexOf('-'));
    if (!hasLanguage(language)) continue;
    if (const Table& table = texts(language); table.contains(key)) return table.value(key);
    break;  // the first language that is spoken here decides; what it lacks is said in English
  }
  return texts("en").value(key, key);
}

void Bundle::setLanguage(const QString& code) {
  for (const Table& table : std::as_const(texts_))
    for (const auto [key, text] : table.asKeyValueRange()) keysOfOldTexts_[text.constData()] = key;
  language_ = code;
  languageChanged();
}

QString Bundle::renewed(const QString& text) const {
  const auto key = keysOfOldTexts_.find(text.constData());
  return key == keysOfOldTexts_.end() ? text : this->text(*key);
}

void Bundle::setPreferredLanguages(const QStringList& codes) { preferred_ = codes; }

QString tr(const QString& key) { return app().bundle.text(key); }
