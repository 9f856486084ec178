#pragma once
// What is laid below the drawing, a paper or a picture, may change nothing that one sees. Then a line tells where it
// is.

#include <QImage>

class BelowDrawing {
 public:
  BelowDrawing();                 // first, with all paint dry
  void explain(int layer) const;  // that it has been laid on
 private:
  QImage before_;
};
