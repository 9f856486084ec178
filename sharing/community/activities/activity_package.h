#pragma once
// A daily activity as a drawing: paper, and its picture multiplied over it. Safe on worker threads.

#include <QImage>

#include "document/package/package.h"

struct ActivityPaper {
  QSize size;  // pixels
  double scale = 1;
  QString tile;  // the path of the paper's picture
};

DrawingPackage fileWrapperForImage(const QImage& image, const ActivityPaper& paper);
