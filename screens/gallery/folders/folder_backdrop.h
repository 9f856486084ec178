#pragma once
// The picture behind the stack, which follows the folder in the middle. It is read in the background and dissolves in.

#include "kit/controls/control.h"

class FolderBackdrop : public ImageView {
 public:
  explicit FolderBackdrop(QRectF frame);
  void show(const QString& file, const QImage& otherwise = {});  // neither: the bare table

 private:
  void dissolveTo(const QImage& picture);
  QString file_;
  qint64 given_ = 0;  // the key of `otherwise`
};
