#pragma once
// What ships with the application: files, texts in the user's language, named colours.

#include <QColor>
#include <QHash>
#include <QString>
#include <QStringList>
#include <QVariant>

#include "services/base.h"

class Bundle {
 public:
  explicit Bundle(QString root = {});  // empty: the folder "assets" beside the program

  QString root() const { return root_; }
  // "xmls/pen.01.xml", "assets/xmls/pen.01.xml" and, when no folder fits, the bare file name all find the file.
  // Empty when there is none. Nothing outside the folder is found. Safe on worker threads.
  QString path(const QString& name, const QString& type = {}, const QString& folder = {}) const;
  QVariant info(const QString& key) const;  // facts such as "CFBundleShortVersionString"
  QColor color(const QString& name) const;  // from colors.strings, such as "accent" or "r_background"

  // The chosen language's table, else the preferred languages ("fr-FR" finds "fr"), else English; else the key itself.
  QString text(const QString& key) const;
  bool hasLanguage(const QString& code) const;
  void setLanguage(const QString& code);  // empty: the preferred ones decide
  Signal<> languageChanged;               // for what is as wide as its words
  void setPreferredLanguages(const QStringList& codes);
  // What text() answered before the language was changed, in the words of today. Anything else comes back as it is,
  // also a user's word that reads the same.
  QString renewed(const QString& text) const;
  bool hasOldTexts() const { return !keysOfOldTexts_.isEmpty(); }

 private:
  QString root_, language_;
  QStringList preferred_;
  using Table = QHash<QString, QString>;
  const Table& texts(const QString& language) const;
  QHash<QString, QString> byFileName_;
  Table colors_;
  QVariantMap info_;
  mutable QHash<QString, Table> texts_;
  QHash<const QChar*, QString> keysOfOldTexts_;  // copies of a text share its memory
};

QString tr(const QString& key);  // app().bundle.text(key)
