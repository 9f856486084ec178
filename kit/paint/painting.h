#pragma once
// The one painter pass, for the window, photographs and snapshots. For the kit itself.
// What a view draws is drawn in software once and kept; what moves is only put together anew.

#include "kit/animating.h"

struct ShapePicture;

class Painting {
 public:
  // Goes to the present moment and finds out where everything in the view's tree is. The window learns which places
  // have to be painted again. Answers whether something goes on moving.
  static bool refresh(View& view);
  // Paints a tree after refresh(). `toPixels` leads from the top view's superview, `scale` is its pixels a point.
  static void paint(QPainter& painter, View& top, const QTransform& toPixels, double scale, QRect clip);
  // The view and all below it as one picture, without its own transform and alpha. Null `part`: all that they cover.
  static std::pair<Image, QRectF> picture(View& view, double scale, QRectF part = {});
  // View::drawRect, when nobody overrides it: such views need no picture.
  static void drewNothing(const View& view);

 private:
  Painting(QPainter& painter, double scale) : painter_(painter), scale_(scale) {}
  static void locate(View& view, const QTransform& outer, const QRectF& clip, bool moved, QList<QRectF>* again);
  static QImage group(View& view, const Look& look, const QRectF& part, double scale);

  // Whether views of this class draw anything themselves.
  static bool draws(View& view);
  // Whether nothing can be seen of what lies behind the view in this part.
  static bool hides(const View& view, const QTransform& outer, const QRect& part);
  void tree(View& view, const QTransform& outer, double alpha, QRect clip);
  void shadow(View& view, const Look& look, const QTransform& place, double alpha, QRect clip);
  void body(View& view, const Look& look, const QTransform& place, double alpha, QRect clip);
  void drawing(View& view, const Look& look, const QTransform& place, double alpha, QRect clip);
  void asOne(View& view, const Look& look, const QTransform& place, double alpha, QRect clip);

  void put(const QImage& picture, QPointF corner, double scale, const QTransform& place, double alpha, QRect clip);
  void put(const ShapePicture& picture, QPointF corner, double scale, const QTransform& place, double alpha,
           QRect clip);
  bool aim(QPointF corner, double scale, const QTransform& place, double alpha, QRect clip);
  void fill(const QRectF& rect, const QColor& color, const QTransform& place, double alpha, QRect clip);
  void useClip(QRect clip);
  double scaleFor(const QTransform& place) const;

  QPainter& painter_;
  double scale_;
  QRect clip_;
};
