#include "kit/paint/shapes.h"

#include <QCache>
#include <QPainterPath>
#include <array>
#include <cmath>
#include <set>

namespace {

QPainterPath outline(const Shape& shape, QRectF rect, double inset = 0) {
  rect.adjust(inset, inset, -inset, -inset);
  const double r = std::clamp(shape.radius - inset, 0., std::min(rect.width(), rect.height()) / 2);
  QPainterPath path;
  if (r <= 0) return path.addRect(rect), path;
  // An arc without a size would be left out, and its corner with it.
  auto corner = [&](Corner which, double x, double y, double dx, double dy, double from) {
    if (shape.corners & which)
      path.arcTo(x + std::min(dx * 2 * r, 0.), y + std::min(dy * 2 * r, 0.), 2 * r, 2 * r, from, -90);
    else
      path.lineTo(x, y);
  };
  path.moveTo(rect.left(), rect.center().y());
  corner(TopLeftCorner, rect.left(), rect.top(), 1, 1, 180);
  corner(TopRightCorner, rect.right(), rect.top(), -1, 1, 90);
  corner(BottomRightCorner, rect.right(), rect.bottom(), -1, -1, 0);
  corner(BottomLeftCorner, rect.left(), rect.bottom(), 1, -1, 270);
  path.closeSubpath();
  return path;
}

template <class Draw>
QImage drawn(QSizeF size, double scale, Draw draw) {
  QImage picture(int(std::ceil(size.width() * scale - 1e-6)) + 2, int(std::ceil(size.height() * scale - 1e-6)) + 2,
                 QImage::Format_ARGB32_Premultiplied);
  if (picture.isNull()) return picture;
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(1, 1);
  painter.scale(scale, scale);
  draw(painter);
  return picture;
}

// Alike: the same numbers. Costs are in kilobytes.
template <class Make>
QImage kept(const std::vector<double>& numbers, Make make) {
  static QCache<QByteArray, QImage> cache(64 * 1024);
  const QByteArray key(reinterpret_cast<const char*>(numbers.data()), int(numbers.size() * sizeof(double)));
  if (const QImage* picture = cache[key]) return *picture;
  const QImage picture = make();
  cache.insert(key, new QImage(picture), int(picture.sizeInBytes() / 1024) + 1);
  return picture;
}

// Whether a picture with these numbers was asked for not long ago.
bool comesAgain(const std::vector<double>& numbers) {
  constexpr size_t kRemembered = 500;
  static std::set<std::vector<double>> seen;
  if (seen.size() > kRemembered) seen.clear();
  return !seen.insert(numbers).second;
}

// Three box blurs are a Gaussian to the eye.
void blur(QImage& picture, double deviation) {
  const int box = std::max(1, int(std::round(deviation * 1.88)) | 1), half = box / 2;
  std::vector<uchar> line;
  auto pass = [&](uchar* first, int count, qsizetype step) {
    line.assign(count + 2 * half + 1, 0);
    for (int i = 0; i < count; ++i) line[i + half] = first[i * step];
    int sum = 0;
    for (int i = 0; i < box - 1; ++i) sum += line[i];
    for (int i = 0; i < count; ++i) {
      sum += line[i + box - 1];
      first[i * step] = uchar((sum + half) / box);
      sum -= line[i];
    }
  };
  for (int i = 0; i < 3; ++i) {
    for (int y = 0; y < picture.height(); ++y) pass(picture.scanLine(y), picture.width(), 1);
    for (int x = 0; x < picture.width(); ++x) pass(picture.bits() + x, picture.height(), picture.bytesPerLine());
  }
}

QImage shadowOf(const Shape& shape, const Shadow& shadow, double margin) {
  // A soft picture needs few pixels.
  const double scale = shape.scale, coarse = std::min(scale, shadow.radius > 0 ? 4 / shadow.radius : scale);
  const QSizeF whole = shape.size.grownBy(QMarginsF(margin, margin, margin, margin));
  const QRectF here(QPointF(margin, margin), shape.size);
  QImage soft = drawn(whole, coarse, [&](QPainter& painter) {
                  painter.fillPath(outline(shape, here.translated(shadow.offset)), Qt::black);
                }).convertToFormat(QImage::Format_Alpha8);
  blur(soft, shadow.radius * coarse);
  return drawn(whole, scale, [&](QPainter& painter) {
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(QRectF(QPointF(-1, -1) / coarse, QSizeF(soft.size()) / coarse), soft);
    painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
    painter.fillRect(QRectF(QPointF(-1, -1) / scale, whole + QSizeF(2, 2) / scale), shadow.color);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationOut);
    painter.fillPath(outline(shape, here, 0.5 / scale), Qt::black);  // under the edge there is no gap
  });
}

// With its middle column and row so many times more.
QImage stretched(const QImage& picture, int columns, int rows) {
  if (picture.isNull()) return picture;
  QImage result(picture.width() + columns, picture.height() + rows, picture.format());
  const int column = picture.width() / 2, row = picture.height() / 2;
  for (int y = 0; y < result.height(); ++y) {
    const auto* from = reinterpret_cast<const QRgb*>(picture.constScanLine(std::min(y, std::max(row, y - rows))));
    auto* to = reinterpret_cast<QRgb*>(result.scanLine(y));
    to = std::copy(from, from + column, to);
    to = std::fill_n(to, columns, from[column]);
    std::copy(from + column, from + picture.width(), to);
  }
  return result;
}

// `margin`: how far a corner can be felt. `look`: what tells this picture from others of the shape.
template <class Draw>
ShapePicture drawnSmall(Shape shape, double margin, std::vector<double> look, Draw draw) {
  // However small it is shown, its middle must be a whole pixel that no edge touches.
  const double leastSide = 2 * (shape.radius + margin) + std::max(2., 4 / shape.scale);
  // A view that grows would leave a picture of each frame's own fraction of a pixel.
  constexpr double kFractions = 2;
  const auto pixels = [&](double side) { return std::round(side * shape.scale * kFractions) / kFractions; };
  const auto repeats = [&](double side) { return std::max(0, int(side - leastSide * shape.scale)); };
  const double width = pixels(shape.size.width()), height = pixels(shape.size.height());
  const int columns = repeats(width), rows = repeats(height);
  shape.size = QSizeF(width - columns, height - rows) / shape.scale;
  look.insert(look.end(), {shape.size.width(), shape.size.height(), shape.radius, double(shape.corners), shape.scale});
  return {kept(look, [&] { return draw(shape); }), columns, rows};
}

enum Kind { Filled, Rim, Shadowed, Whole };

}  // namespace

QImage ShapePicture::whole() const {
  if (!columns && !rows) return small;
  const std::vector<double> look{Whole, double(small.cacheKey() >> 32), double(columns), double(rows)};  // its number
  const auto make = [this] { return stretched(small, columns, rows); };
  // A view that grows needs a large picture for each frame, and none of them ever again.
  return comesAgain(look) ? kept(look, make) : make();
}

void ShapePicture::drawInPieces(QPainter& painter, QPoint corner) const {
  struct Span {
    int from, length, to, shown;
  };
  const auto spans = [](int side, int more) {
    const int middle = side / 2, rest = side - middle - 1;
    return std::array<Span, 3>{
        {{0, middle, 0, middle}, {middle, 1, middle, more + 1}, {middle + 1, rest, middle + 1 + more, rest}}};
  };
  for (const Span& y : spans(small.height(), rows))
    for (const Span& x : spans(small.width(), columns)) {
      const QRect from(x.from, y.from, x.length, y.length), to(corner + QPoint(x.to, y.to), QSize(x.shown, y.shown));
      if (from.size() != QSize(1, 1))
        painter.drawImage(to, small, from);
      else if (const QColor color = small.pixelColor(from.topLeft()); color.alpha() > 0)
        painter.fillRect(to, color);
    }
}

ShapePicture Shape::filled(const QColor& color) const {
  return drawnSmall(*this, 0, {Filled, double(color.rgba())}, [&](const Shape& small) {
    return drawn(small.size, scale, [&](QPainter& painter) {
      painter.fillPath(outline(small, {QPointF(), small.size}), color);
    });
  });
}

ShapePicture Shape::rim(const QColor& color, double width) const {
  return drawnSmall(*this, width, {Rim, double(color.rgba()), width}, [&](const Shape& small) {
    return drawn(small.size, scale, [&](QPainter& painter) {
      const QRectF rect(QPointF(), small.size);
      painter.fillPath(outline(small, rect) - outline(small, rect, width), color);
    });
  });
}

double shadowMargin(const Shadow& shadow) {
  return std::ceil(3 * shadow.radius + std::max(std::abs(shadow.offset.x()), std::abs(shadow.offset.y())) + 1);
}

ShapePicture Shape::shadow(const Shadow& shadow, double margin) const {
  return drawnSmall(
      *this, margin,
      {Shadowed, double(shadow.color.rgba()), shadow.radius, shadow.offset.x(), shadow.offset.y(), margin},
      [&](const Shape& small) { return shadowOf(small, shadow, margin); });
}
