#pragma once
// User defaults: one flat map in one file, replaced atomically. Keys may hold "/", integers are exact to 64 bits.

#include <QString>
#include <QStringList>
#include <QVariant>

#include "services/base.h"

class Loop;

class Defaults {
 public:
  Defaults(Loop& loop, QString file);  // no file: kept in memory only

  QVariant value(const QString& key) const;  // invalid: absent
  bool boolForKey(const QString& key) const;
  qint64 integerForKey(const QString& key) const;
  double doubleForKey(const QString& key) const;
  QString stringForKey(const QString& key) const;
  QVariantMap all() const { return values_; }

  void set(const QString& key, const QVariant& value);
  void remove(const QString& key);
  void synchronize();  // writes now; otherwise a worker does it soon

  // Sounds at once, with the keys. A change made inside a handler is announced when the handlers are through;
  // an equal value announces nothing.
  Signal<const QStringList&> changed;

 private:
  void valueChanged(const QString& key);
  struct File;
  Loop& loop_;
  std::shared_ptr<File> file_;
  QVariantMap values_;
  QStringList unannounced_;
  bool dirty_ = false, announcing_ = false;
};
