#pragma once
// Pictures are values. QImage, never QPixmap, so that workers can have them.

#include <QByteArray>
#include <QColor>
#include <QImage>
#include <QPainter>
#include <QSizeF>
#include <QString>
#include <functional>

#include "services/blend.h"

struct Image {
  QImage pixels;
  double scale = 1;         // pixels a point
  int orientation = 0;      // quarter turns, clockwise
  bool isTemplate = false;  // drawn in the tint of the view that shows it

  Image() = default;
  Image(QImage pixels, double scale = 1) : pixels(std::move(pixels)), scale(scale) {}
  QSizeF size() const {
    QSizeF size = QSizeF(pixels.size()) / scale;
    return orientation % 2 ? size.transposed() : size;
  }
  bool isNull() const { return pixels.isNull(); }
  Image asTemplate() const;
  Image tinted(const QColor& color) const;  // every pixel takes the colour and keeps its alpha
  void draw(QPainter& painter, const QRectF& into) const;
  QImage upright() const;  // with the quarter turns applied
};

// By bare file name, with or without ending; the names of assets/icons/icons.tsv, too. Icons (SVG) are drawn at the
// device's scale, in a size of their own unless told, and are templates when the icon table says so. Other pictures
// have two pixels a point, or as many as their name tells ("x@3x.png"). The first form keeps what it loaded, for
// pictures that are shown again and again. Main thread only: workers load files by path.
Image imageNamed(const QString& name, QSizeF size = {});
Image imageNamedNoCache(const QString& name, QSizeF size = {});
// An icon whose paint is dipped in a colour.
Image imageNamedInColor(const QString& name, const QColor& paint, QSizeF size = {});

Image drawImage(QSizeF size, double scale, const std::function<void(QPainter&)>& draw);

// A picture used as a mask counts by its alpha if it has any, else by its brightness.
QImage maskOf(const QImage& picture);  // Format_Alpha8
void withMask(QPainter& painter, const Image& mask, const QRectF& into, const std::function<void(QPainter&)>& draw);
