#include "document/folders/folder_names.h"

#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

#include "services/app.h"

namespace {

constexpr int kLongestFileName = 255;             // bytes, on every file system we meet
constexpr int kRoomForNumber = 6;                 // " 12345", when the name is taken
constexpr qint64 kHighestNumber = 1'000'000'000;  // a package from elsewhere can't use up the numbers

bool beginsWithTrash(const QString& name) { return name.startsWith("Trash") || name.startsWith(".Trash"); }

QString withoutLeadingDots(QString name) {
  while (name.startsWith('.')) name.remove(0, 1);
  return name;
}

}  // namespace

QString stringByEscapingURLCharacters(const QString& name) {
  static const QString refused = ".#%;:?,/|[]{}@$%^*";
  QString result;
  for (QChar c : name)
    if (!refused.contains(c) && c.isPrint()) result += c;
  return result.trimmed().isEmpty() ? "Unknown" : result;
}

QString deviceName() {
  QString name = stringByEscapingURLCharacters(app().device.name);
  return isReservedFolderName(name) ? "The " + name : name;  // else its folders would be taken for trash, or others
}

bool isOwnerPath(const QString& path) {
  QString name = path.section('/', -1, -1, QString::SectionSkipEmpty);
  QString owner = withoutLeadingDots(name.section('|', 0, 0));
  return !owner.isEmpty() && (owner == deviceName() || owner == app().device.name);
}

QString ownerOfFolderName(const QString& directory) {
  int bar = directory.indexOf('|');
  return bar < 0 ? QString() : directory.left(bar);
}

QString titleOfFolderName(const QString& directory) { return directory.mid(directory.indexOf('|') + 1); }

bool isTrashName(const QString& directory) {
  if (beginsWithTrash(directory)) return true;
  QStringList parts = directory.split('|');
  return parts.size() > 1 && (beginsWithTrash(parts[0]) || beginsWithTrash(parts[1]));
}

bool isReservedFolderName(const QString& directory) {
  return directory == "Fenwyn" || directory == "Pimm" || isTrashName(directory) ||
         directory.startsWith("communityInspired") || directory.startsWith("activities") || directory.endsWith("~pkg");
}

std::optional<QString> folderTitleProblem(const QString& title) {
  if (title.trimmed().isEmpty()) return "A folder needs a title.";
  if (title == "." || title == "..") return "A title can't consist of full stops.";
  for (QChar c : title)
    if (c == '/' || c.category() == QChar::Other_Control || c.category() == QChar::Separator_Line ||
        c.category() == QChar::Separator_Paragraph)
      return "A title can't contain a slash or a line break.";
  if (folderNameFromTitle(title).toUtf8().size() > kLongestFileName - kRoomForNumber) return "This title is too long.";
  return {};
}

QString folderNameFromTitle(const QString& title, const QString& owner) {
  QString kept = title;
  if (beginsWithTrash(kept)) kept.prepend(' ');
  if (kept.endsWith("~pkg") || isDrawingPackage(kept)) kept.append(' ');
  return owner + '|' + kept;
}

QString freeName(const QString& folder, const QString& name) {
  QString result = name;
  for (int n = 1; QFileInfo(folder + '/' + result).isSymLink() || QFileInfo::exists(folder + '/' + result); ++n)
    result = name + ' ' + QString::number(n);
  return result;
}

bool folderComesBefore(const FolderPlace& a, const FolderPlace& b) {
  QString nameA = QFileInfo(a.path).fileName(), nameB = QFileInfo(b.path).fileName();
  bool ownA = isOwnerPath(nameA) && !a.isNamesakes, ownB = isOwnerPath(nameB) && !b.isNamesakes;
  if (ownA != ownB) return ownA;
  if (!ownA) {
    QString ownerA = ownerOfFolderName(nameA), ownerB = ownerOfFolderName(nameB);
    if (ownerA != ownerB) return !ownerA.isEmpty() && (ownerB.isEmpty() || ownerA < ownerB);
  }
  if (a.created != b.created) return a.created > b.created;
  return a.path < b.path;
}

QString drawingName(qint64 number) { return QString("Quillora %1.qlk").arg(number); }

std::optional<qint64> drawingNumber(const QString& name) {
  static const QRegularExpression patterns("^(?:Quillora ([0-9]{1,10})\\.qlk|IMG_([0-9]{8,10})\\.xml)$");
  auto match = patterns.match(name);
  if (!match.hasMatch()) return {};
  qint64 number = match.captured(match.lastCapturedIndex()).toLongLong();
  if (number >= kHighestNumber) return {};
  return number;
}

bool isDrawingPackage(const QString& name) {
  return name.endsWith(".qlk", Qt::CaseInsensitive) || name.endsWith(".vkq", Qt::CaseInsensitive);
}
