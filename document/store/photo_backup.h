#pragma once
// Adds pictures of saved drawings to the application's album, one for each change. Earlier ones stay.

#include <QStringList>

#include "services/base.h"

class PhotoBackup : public Object {
 public:
  void drawingWasSaved(const QString& package);
  void backUp();  // what was saved since the last time

 private:
  void copy(const QString& package);
  void writeImage(const QString& package, const QByteArray& png, int attempt);

  QStringList waiting_;  // packages
};
