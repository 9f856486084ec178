#pragma once
// Tells the screen of a drawing that is on its way to the canvas, and how far it has come.

#include <QImage>

#include "services/base.h"

class Arrival : public Object {
 public:
  void looksLike(const QString& package);  // its preview, read on this worker
  void report(double part);                // 0 to 1; from any thread
  void end();                              // later reports say nothing: a drive that hangs may answer any time

 private:
  QImage look_;
  bool over_ = false;
};
