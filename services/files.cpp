#include "services/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>
#include <QUuid>
#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "services/free_space.h"
#include "services/loop.h"
#include "services/regular_file.h"
#include "services/replace_package.h"
#include "services/sync.h"
#include "services/unfinished_copies.h"
#include "services/user_folders.h"

namespace {

constexpr const char* createdAttribute = "user.quillora.created";
constexpr const char* sidecarEnding = ".created";
constexpr int kLongestName = 255;        // bytes, of common file systems
constexpr int kScratchLife = 24 * 3600;  // seconds until a scratch folder counts as left behind
constexpr char kElsewhere[] = "quillora-scratch-";

// Where scratch folders may lie besides `temporary`.
QStringList otherPlaces() { return {QDir::tempPath(), "/dev/shm"}; }

QByteArray raw(const QString& path) { return QFile::encodeName(path); }
bool exists(const QString& path) { return QFileInfo(path).isSymLink() || QFileInfo::exists(path); }
QString folderOf(const QString& path) { return QFileInfo(path).path(); }
QString nameOf(const QString& path) { return QFileInfo(path).fileName(); }

// Some file systems keep no attributes: the date then lies in a hidden file beside.
QString sidecarOf(const QString& path) { return folderOf(path) + "/." + nameOf(path) + sidecarEnding; }
bool isSidecar(const QString& name) { return name.startsWith('.') && name.endsWith(sidecarEnding); }

QString besideOf(const QString& path) { return hiddenIn(folderOf(path)); }

// Where a package lies while another takes its name, on disks that can't exchange two names in one step.
constexpr QLatin1String replacedEnding(".replaced");
QString replacedOf(const QString& path) { return folderOf(path) + "/." + nameOf(path) + replacedEnding; }

class Descriptor {
 public:
  Descriptor(const QString& path, int flags) : number_(::open(raw(path).constData(), flags | O_CLOEXEC, 0666)) {}
  ~Descriptor() {
    if (number_ >= 0) ::close(number_);
  }
  Descriptor(const Descriptor&) = delete;
  operator int() const { return number_; }

 private:
  int number_;
};

bool sync(const QString& path) {
  Descriptor file(path, O_RDONLY);
  return file >= 0 && ::fsync(file) == 0;
}

bool syncTree(const QString& path) {
  QFileInfo info(path);
  if (info.isSymLink()) return true;
  if (info.isDir())
    for (const QFileInfo& child : QDir(path).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
      if (!syncTree(child.filePath())) return false;
  return sync(path);
}

bool rename(const QString& from, const QString& to, unsigned flags) {
  return ::renameat2(AT_FDCWD, raw(from).constData(), AT_FDCWD, raw(to).constData(), flags) == 0;
}

// Never over something that exists.
bool renameToFree(const QString& from, const QString& to) {
  if (rename(from, to, RENAME_NOREPLACE)) return true;
  return errno == EINVAL && !exists(to) && rename(from, to, 0);  // a file system without this flag
}

bool copyTree(const QString& from, const QString& to) {
  std::error_code error;
  std::filesystem::path source(raw(from).toStdString()), target(raw(to).toStdString());
  if (std::filesystem::is_symlink(source)) {
    std::filesystem::copy_symlink(source, target, error);
    return !error;
  }
  if (!std::filesystem::is_directory(source)) {
    std::filesystem::copy_file(source, target, error);
  } else {
    std::filesystem::create_directory(target, error);
    if (error) return false;
    for (const QFileInfo& child : QDir(from).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
      if (!copyTree(child.filePath(), to + "/" + child.fileName())) return false;
  }
  if (!error) std::filesystem::last_write_time(target, std::filesystem::last_write_time(source, error), error);
  return !error;
}

QDateTime storedCreated(const QString& path) {
  char text[64];
  ssize_t length = ::getxattr(raw(path).constData(), createdAttribute, text, sizeof text);
  QByteArray date = length > 0 ? QByteArray(text, length) : QByteArray();
  if (date.isEmpty()) date = readRegularFile(sidecarOf(path), sizeof text, Links::Refuse);
  return QDateTime::fromString(QString::fromLatin1(date), Qt::ISODateWithMs);
}

QDateTime createdOf(const QString& path) {
  if (QDateTime stored = storedCreated(path); stored.isValid()) return stored;
  const QFileInfo info(path);
  const QDateTime born = info.birthTime(), changed = info.lastModified();
  return born.isValid() ? std::min(born, changed) : changed;  // out of a backup it was born today, but changed long ago
}

QByteArray textOf(const QDateTime& date) { return date.toUTC().toString(Qt::ISODateWithMs).toLatin1(); }

bool attachCreated(const QString& path, const QDateTime& date) {
  const QByteArray text = textOf(date);
  return ::setxattr(raw(path).constData(), createdAttribute, text.constData(), size_t(text.size()), 0) == 0;
}

void writeSidecar(const QString& path, const QDateTime& date) {
  const QByteArray text = textOf(date);
  QFile::remove(sidecarOf(path));  // whatever lies under that name isn't written into
  QFile sidecar(sidecarOf(path));
  if (!sidecar.open(QIODevice::WriteOnly) || sidecar.write(text) != text.size())
    qWarning("The creation date of %s could not be kept", qPrintable(path));
}

void storeCreated(const QString& path, const QDateTime& date) {
  if (attachCreated(path, date))
    QFile::remove(sidecarOf(path));
  else
    writeSidecar(path, date);
}

// For what is about to take the name of `path`, where a date that lies beside it is found then.
void passCreatedOn(const QString& path, const QString& successor) {
  const QDateTime created = createdOf(path);
  if (!attachCreated(successor, created)) writeSidecar(path, created);
}

bool removeTree(const QString& path) {
  QFileInfo info(path);
  return info.isDir() && !info.isSymLink() ? QDir(path).removeRecursively() : QFile::remove(path);
}

}  // namespace

bool syncToDisk(const QString& path) { return syncTree(path) && syncName(path); }
bool syncName(const QString& path) { return sync(folderOf(path)); }

Files::Files(Loop& loop, const QString& home) : loop_(loop) {
  QString data = home, cache = home + "/caches";
  if (home.isEmpty()) {
    data = userDataFolder();
    cache = userCacheFolder();
  }
  documents = data + "/documents";
  library = data + "/library";
  temporary = data + "/temporary";
  caches = cache;
  for (const QString& folder : {documents, library, temporary, caches})
    if (!QDir().mkpath(folder)) qWarning("The folder %s could not be made", qPrintable(folder));
}

QString Files::scratch() const {
  QString folder = temporary + "/" + QUuid::createUuid().toString(QUuid::Id128);
  return QDir().mkpath(folder) ? folder : QString();
}

QString Files::roomyScratch() const {
  constexpr qint64 kPlenty = 1 << 30;  // bytes
  if (freeSpaceIn(temporary) >= kPlenty) return scratch();
  const QString place = std::ranges::max(QStringList{temporary} + otherPlaces(), {}, freeSpaceIn);
  QTemporaryDir folder(place + '/' + kElsewhere + "XXXXXX");  // others can't look into it
  folder.setAutoRemove(false);
  return folder.isValid() ? folder.path() : scratch();
}

void Files::lend(const QString& scratch) const {
  loop_.after(kScratchLife, nullptr, nullptr,
              [this, scratch] { loop_.work(Priority::Low, [this, scratch] { remove(scratch); }); });
}

bool Files::write(const QString& path, const QByteArray& data) const { return writeWhole(path, data); }

bool Files::writeWhole(const QString& path, const QByteArray& data) {
  if (!QDir().mkpath(folderOf(path))) return false;
  QString beside = besideOf(path);
  bool whole = false;
  {
    Descriptor file(beside, O_WRONLY | O_CREAT | O_EXCL);
    qsizetype done = 0;
    while (file >= 0 && done < data.size()) {
      ssize_t written = ::write(file, data.constData() + done, size_t(data.size() - done));
      if (written < 0 && errno == EINTR) continue;
      if (written <= 0) break;
      done += written;
    }
    whole = file >= 0 && done == data.size() && ::fsync(file) == 0;
  }
  if (whole && exists(path)) attachCreated(beside, createdOf(path));
  if (whole && rename(beside, path, 0)) return true;
  QFile::remove(beside);
  return false;
}

bool Files::replacePackage(const QString& path, const QString& builtBeside) const {
  return ::replacePackage(*this, path, builtBeside, [](auto&, auto&) { return true; });
}

bool replacePackage(const Files& files, const QString& path, const QString& builtBeside, const Rescue& rescue) {
  if (!exists(path)) return files.addPackage(path, builtBeside);
  if (!syncTree(builtBeside)) return false;
  passCreatedOn(path, builtBeside);
  QString old = builtBeside;
  if (!rename(builtBeside, path, RENAME_EXCHANGE)) {
    if (errno != EINVAL) return false;
    old = replacedOf(path);
    if (exists(old) && rescue(old, path)) removeTree(old);  // one from before: there is a newer one in its place
    if (!renameToFree(path, old)) return false;
    if (!renameToFree(builtBeside, path)) {
      renameToFree(old, path);
      return false;
    }
  }
  sync(folderOf(path));
  if (exists(old) && rescue(old, path)) files.remove(old);
  return true;
}

void Files::restoreReplaced(const QString& folder) const {
  ::restoreReplaced(folder, [](auto&, auto&) { return true; });
}

void restoreReplaced(const QString& folder, const Rescue& rescue) {
  for (const QString& name : QDir(folder).entryList({QString(".*") + replacedEnding}, QDir::Dirs | QDir::Hidden)) {
    const QString old = folder + '/' + name;
    const QString path = folder + '/' + name.sliced(1, name.size() - 1 - replacedEnding.size());
    if (!exists(path))
      renameToFree(old, path);
    else if (rescue(old, path))
      removeTree(old);
  }
}

bool Files::addPackage(const QString& path, const QString& builtBeside) const {
  return syncTree(builtBeside) && renameToFree(builtBeside, path) && sync(folderOf(path));
}

bool Files::move(const QString& from, const QString& to) {
  QDateTime created = storedCreated(from);
  if (!renameToFree(from, to)) {
    if (errno != EXDEV || !copy(from, to)) return false;  // another disk
    if (!syncToDisk(to)) return remove(to), false;
    remove(from);
  } else if (QFile::remove(sidecarOf(from))) {
    storeCreated(to, created);
  }
  loop_.onMain([this, from, to] { moved(from, to); });
  return true;
}

bool Files::copy(const QString& from, const QString& to) const {
  if (!exists(from) || exists(to)) return false;
  QString beside = besideOf(to);
  if (copyTree(from, beside)) {
    storeCreated(beside, createdOf(from));
    if (renameToFree(beside, to)) {
      if (QFile::remove(sidecarOf(beside))) storeCreated(to, createdOf(from));
      return true;
    }
  }
  removeTree(beside);
  QFile::remove(sidecarOf(beside));
  return false;
}

bool Files::copyForOthers(const QString& from, const QString& to) const {
  const QString beside = besideOf(to);
  if (exists(to) || !copyTree(from, beside) || !renameToFree(beside, to)) {
    removeTree(beside);
    return false;
  }
  return true;
}

// Out of the way in one step: a process killed meanwhile leaves no half of a drawing, also on another disk.
QString Files::putAside(const QString& path) const {
  for (const QString& aside : {temporary + "/" + QUuid::createUuid().toString(QUuid::Id128), besideOf(path)})
    if (renameToFree(path, aside)) return aside;
  return {};
}

bool Files::remove(const QString& path) const {
  if (!exists(path)) return false;
  QFile::remove(sidecarOf(path));
  const QString aside = putAside(path);
  if (aside.isEmpty() && !QFileInfo(folderOf(path)).isWritable()) return false;  // only what is in it would go
  return removeTree(aside.isEmpty() ? path : aside);
}

bool Files::removeIf(const QString& path, const std::function<bool(const QString& aside)>& mayGo) const {
  const QString aside = putAside(path);
  if (aside.isEmpty()) return false;
  if (mayGo(aside)) {
    if (!exists(path)) QFile::remove(sidecarOf(path));
    if (!removeTree(aside)) qWarning("%s could not be emptied", qPrintable(aside));
    return true;
  }
  QString back = path;
  for (int n = 1; !renameToFree(aside, back) && exists(back); ++n) back = numbered(path, n);
  return false;
}

QList<Files::Entry> Files::list(const QString& folder, bool deep) const {
  QList<Entry> entries;
  QDir dir(folder);
  for (const QFileInfo& info :
       dir.entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks, QDir::Name)) {
    if (isSidecar(info.fileName())) continue;
    entries.append({info.filePath(), info.fileName(), info.isDir(), createdOf(info.filePath()), info.lastModified()});
    if (deep && info.isDir()) entries.append(list(info.filePath(), true));
  }
  return entries;
}

QDateTime Files::created(const QString& path) const { return exists(path) ? createdOf(path) : QDateTime(); }

void Files::setCreated(const QString& path, const QDateTime& date) const { storeCreated(path, date); }

QString Files::plainName(const QString& name) {
  bool hidden = name.startsWith('.');  // "..", too
  bool strange = std::any_of(name.begin(), name.end(), [](QChar c) { return c == '/' || c == '\\' || c < ' '; });
  bool fits = !name.trimmed().isEmpty() && raw(name).size() <= kLongestName;
  return fits && !hidden && !strange ? name : QString();
}

QString Files::nameWithEnding(QString name, const QString& ending) {
  while (!name.isEmpty() && raw(name + ending).size() > kLongestName) name.chop(name.back().isLowSurrogate() ? 2 : 1);
  return name + ending;
}

QString Files::numbered(const QString& path, int number) {
  const QFileInfo info(path);
  const bool hasEnding = !info.completeBaseName().isEmpty() && !info.suffix().isEmpty();
  const QString ending = hasEnding ? '.' + info.suffix() : QString();
  return path.chopped(ending.size()) + ' ' + QString::number(number) + ending;
}

void Files::tidy() const {
  QDateTime limit = QDateTime::currentDateTime().addSecs(-kScratchLife);
  for (const Entry& entry : list(temporary))
    if (entry.modified < limit) removeTree(entry.path);
  for (const QString& place : otherPlaces())
    for (const QFileInfo& folder :
         QDir(place).entryInfoList({kElsewhere + QString("*")}, QDir::Dirs | QDir::NoSymLinks))
      if (folder.ownerId() == ::geteuid() && folder.lastModified() < limit) removeTree(folder.filePath());

  for (const QString& own : {documents, library, caches}) removeUnfinishedCopies(own);
  for (const QString& own : {library, caches})
    for (QDirIterator inside(own, QDir::Dirs | QDir::NoDotAndDotDot, QDirIterator::Subdirectories); inside.hasNext();)
      removeUnfinishedCopies(inside.next());
}
