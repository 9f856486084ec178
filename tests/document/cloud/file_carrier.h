#pragma once
// What a sync program does between two folders: a file that has come or gone on one side does so on the other. One file
// at a time, in any order, with its date; some are half written for a while.

#include <QDateTime>
#include <QDir>
#include <QDirIterator>
#include <QMap>
#include <QSet>
#include <random>

class FileCarrier {
 public:
  enum Habit { WholeFiles = 0, HalfFiles = 1, EmptyDirectoriesStay = 2 };
  FileCarrier(QString a, QString b, unsigned seed, int habits = WholeFiles)
      : a_(std::move(a)), b_(std::move(b)), random_(seed), habits_(habits) {}

  // The folder that has changed; empty: both are alike.
  QString carryOne() {
    const Contents inA = filesIn(a_), inB = filesIn(b_);
    QStringList differing;
    QSet<QString> names(inA.keyBegin(), inA.keyEnd());
    names.unite({inB.keyBegin(), inB.keyEnd()});
    for (const QString& name : std::as_const(names)) {
      if (!half_.contains(name) && (inA.value(name).isHalf() || inB.value(name).isHalf()))
        continue;  // of another carrier
      if (inA.contains(name) && inB.contains(name) && isAlike(name, inA[name], inB[name]))
        agreed_[name] = inA[name];
      else
        differing << name;
    }
    agreed_.removeIf([&](const auto& file) { return !inA.contains(file.key()) && !inB.contains(file.key()); });
    if (differing.isEmpty()) return {};
    differing.sort();  // a seed stands for one order
    return carry(differing[int(random_() % unsigned(differing.size()))], inA, inB);
  }

  QStringList rewritten;

 private:
  struct File {
    qint64 size = -1;
    QDateTime date;
    bool operator==(const File& other) const = default;
    bool isHalf() const { return date == kHalfWritten; }
  };
  using Contents = QMap<QString, File>;
  static inline const QDateTime kHalfWritten = QDateTime::fromSecsSinceEpoch(1);

  static QByteArray read(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
  }
  bool isAlike(const QString& name, const File& inA, const File& inB) const {
    return !half_.contains(name) && inA.size == inB.size && (inA == inB || read(a_ + name) == read(b_ + name));
  }

  static Contents filesIn(const QString& root) {
    Contents files;
    for (QDirIterator all(root, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories); all.hasNext();)
      if (const QFileInfo file = all.nextFileInfo(); !file.filePath().contains(".part"))
        files[file.filePath().mid(root.size())] = {file.size(), file.lastModified()};
    return files;
  }

  QString carry(const QString& name, const Contents& inA, const Contents& inB) {
    if (half_.contains(name)) {  // the rest of it, if it is still there
      const QString to = half_.take(name), from = to == a_ ? b_ : a_;
      return QFile::exists(from + name) ? copy(name, from, to) : remove(name, to);
    }
    if (inA.contains(name) && inB.contains(name)) {  // written on both sides, or anew: the later one
      rewritten << name;
      const bool fromA = inA[name].date >= inB[name].date;
      return copy(name, fromA ? a_ : b_, fromA ? b_ : a_);
    }
    const QString &has = inA.contains(name) ? a_ : b_, &lacks = inA.contains(name) ? b_ : a_;
    const bool hasLeft = agreed_.value(name).size == (inA.contains(name) ? inA : inB)[name].size;
    return hasLeft ? remove(name, has) : copy(name, has, lacks);
  }

  QString remove(const QString& name, const QString& from) {
    agreed_.remove(name);
    QFile::remove(from + name);
    if (!(habits_ & EmptyDirectoriesStay))
      for (QString folder = name.section('/', 0, -2); !folder.isEmpty() && QDir().rmdir(from + folder);)
        folder = folder.section('/', 0, -2);
    return from;
  }

  QString copy(const QString& name, const QString& from, const QString& to) {
    QByteArray content = read(from + name);
    QDateTime date = QFileInfo(from + name).lastModified();
    if ((habits_ & HalfFiles) && random_() % 3 == 0) {
      half_[name] = to;
      date = kHalfWritten;
      content.truncate(content.size() / 2);
    }
    QDir().mkpath(QFileInfo(to + name).path());
    if (QFile file(to + name); file.open(QIODevice::WriteOnly)) {
      file.write(content);
      file.flush();
      file.setFileTime(date, QFileDevice::FileModificationTime);
    }
    if (!half_.contains(name)) agreed_[name] = {content.size(), date};
    return to;
  }

  const QString a_, b_;
  std::mt19937 random_;
  const int habits_;
  Contents agreed_;              // what both had
  QMap<QString, QString> half_;  // and the side where it is so
};
