#pragma once
// Files as the application sees them: safe names, atomic writes, packages that are replaced whole,
// and a creation date of our own, because the system's cannot be set.

#include <QByteArray>
#include <QDateTime>
#include <QList>
#include <QString>
#include <functional>

#include "services/base.h"

class Loop;

class Files {
 public:
  struct Entry {
    QString path, name;
    bool isDirectory = false;
    QDateTime created, modified;
  };

  explicit Files(Loop& loop, const QString& home = {});  // a folder for the four below; empty: the user's own

  QString documents, caches, temporary, library;
  QString scratch() const;                  // a new private folder under `temporary`
  QString roomyScratch() const;             // on another disk or in memory when that one is nearly full
  void lend(const QString& scratch) const;  // to other programs: it goes after a day, or at a later start

  // All answer whether it worked; a failure leaves what was there. Safe on worker threads. A creation date stays with
  // what it belongs to: also over write, move, copy and replace.
  bool write(const QString& path, const QByteArray& data) const;
  // Without an app, for those that have none. Synced to the disk.
  static bool writeWhole(const QString& path, const QByteArray& data);
  // Puts the package built at `builtBeside` (same disk) in the place of `path`: synced, exchanged in one step,
  // then the old one is removed. Killed at any moment, one of the two is whole in its place.
  bool replacePackage(const QString& path, const QString& builtBeside) const;
  // Where names can't be exchanged there is a moment without the package: gives back what a killed process left so.
  void restoreReplaced(const QString& folder) const;
  bool addPackage(const QString& path, const QString& builtBeside) const;  // only when nothing is there yet
  bool move(const QString& from, const QString& to);                       // never over something that exists
  bool copy(const QString& from, const QString& to) const;
  bool copyForOthers(const QString& from, const QString& to) const;  // without the date, which may be a file beside it
  bool remove(const QString& path) const;
  // `mayGo` looks at it where nobody finds it any more, so that what was written into it until then isn't lost. Else it
  // comes back, beside what has taken its name meanwhile.
  bool removeIf(const QString& path, const std::function<bool(const QString& aside)>& mayGo) const;

  // By name, names with a leading dot, too. Doesn't follow links.
  QList<Entry> list(const QString& folder, bool deep = false) const;
  QDateTime created(const QString& path) const;
  void setCreated(const QString& path, const QDateTime& date) const;

  Signal<QString, QString> moved;  // from, to; on the main thread

  // One safe path component, or nothing: for names from records, presets, packages and titles.
  static QString plainName(const QString& name);
  static QString nameWithEnding(QString name, const QString& ending);  // shortened where there is no room for both
  static QString numbered(const QString& path, int number);            // "notes 1.txt": the same programs open it

  void tidy() const;  // removes scratch folders that nobody has taken away for a day

 private:
  QString putAside(const QString& path) const;  // empty: it can't be moved
  Loop& loop_;
};
