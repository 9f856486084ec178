#pragma once
// Adds a picture of a saved drawing to the application's album. Earlier ones stay.

#include <QString>

#include "services/base.h"

class PhotoBackup : public Object {
 public:
  void backUp(const QString& package);

 private:
  void writeImage(const QString& name, const QByteArray& png, int attempt);
};
