#pragma once
// Files as the application sees them: safe names, atomic writes, packages that are replaced whole,
// and a creation date of our own, because the system's cannot be set.

#include <QByteArray>
#include <QDateTime>
#include <QList>
#include <QString>

#include "services/base.h"

class Files {
 public:
  struct Entry {
    QString path, name;
    bool isDirectory = false;
    QDateTime created, modified;
  };

  explicit Files(const QString& home = {});  // a folder that holds the four below; empty: the user's own folders

  QString documents, caches, temporary, library;
  QString scratch() const;  // a new private folder under `temporary`

  // All answer whether it worked; a failure leaves what was there. Safe on worker threads.
  bool write(const QString& path, const QByteArray& data) const;
  // Puts the package built at `builtBeside` (same disk) in the place of `path`: synced, exchanged in one step,
  // then the old one is removed. The old one's creation date stays.
  bool replacePackage(const QString& path, const QString& builtBeside) const;
  bool move(const QString& from, const QString& to);  // never over something that exists
  bool copy(const QString& from, const QString& to) const;
  bool remove(const QString& path) const;

  QList<Entry> list(const QString& folder, bool deep = false) const;  // by name; doesn't follow links
  QDateTime created(const QString& path) const;
  void setCreated(const QString& path, const QDateTime& date) const;

  Signal<QString, QString> moved;  // from, to; on the main thread

  // One safe path component, or nothing: for names from records, presets, packages and titles.
  static QString plainName(const QString& name);
};
