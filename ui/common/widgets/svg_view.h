#pragma once
// A sticker's picture: the paths of an SVG file that ships, or a bitmap; either may be tinted.

#include "kit/view.h"
#include "ui/common/widgets/svg_paths.h"

class UISVGView : public View {
 public:
  explicit UISVGView(const Image& image);
  // A bitmap's name may hold "%02d", which stands for "00", and may end in "~sym", which mirrors it.
  // An SVG's frame is the box of its paths, wherever that lies.
  explicit UISVGView(const QString& fileName, const QColor& color = {});

  // One pixel a point. `size` bounds the width of a wide picture and the height of the others. Null without paths.
  static Image imageFromSVGFile(const QString& fileName, QSizeF size);

  bool isSVG() const { return svg_.has_value(); }
  QString fileName() const { return fileName_; }
  void setFileName(const QString& fileName) { fileName_ = fileName; }
  Image image() const { return image_; }  // of a bitmap, in its tint
  void setImage(const Image& image);

  void drawRect(QPainter& painter) override;

 private:
  QString fileName_;
  QColor currentColor_;
  Image image_;
  std::optional<SvgPaths> svg_;
  QRectF viewBox_;
};
