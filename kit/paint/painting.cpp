#include "kit/paint/painting.h"

#include <cmath>
#include <map>
#include <typeinfo>

#include "kit/controls/scroll.h"
#include "kit/paint/shapes.h"
#include "kit/window/window.h"

namespace {

constexpr QColor kIndicatorColor{31, 31, 31, 72};

constexpr double kInvisible = 1. / 512;
constexpr double kKeptPixels = 4096. * 3072;  // a larger drawing is drawn whenever it is shown

std::map<const std::type_info*, bool>& drawingClasses() {
  static std::map<const std::type_info*, bool> classes;
  return classes;
}

bool isUpright(const QTransform& m) { return m.type() <= QTransform::TxScale; }
bool isVisible(const QColor& color) { return color.isValid() && color.alpha() > 0; }

QRect toPixels(const QRectF& rect) {  // edges that meet in points meet in pixels
  auto round = [](double x) { return int(std::floor(x + 0.5)); };
  return {QPoint(round(rect.left()), round(rect.top())), QPoint(round(rect.right()) - 1, round(rect.bottom()) - 1)};
}

QRectF grown(const QRectF& rect, double by) { return rect.adjusted(-by, -by, by, by); }

// A shadow falls the same way however the view is turned: its offset is measured in the superview.
Shadow shadowInView(const Look& look) {
  Shadow shadow = look.shadow;
  if (look.transform.isIdentity() || !look.transform.isInvertible()) return shadow;
  const QTransform back = look.transform.inverted();
  shadow.offset = back.map(shadow.offset) - back.map(QPointF());
  return shadow;
}

// Leads from a picture of `size` points to where it is shown, perhaps stretched.
QTransform stretch(QSizeF size, const QRectF& into) {
  return QTransform::fromScale(into.width() / size.width(), into.height() / size.height()) *
         QTransform::fromTranslate(into.x(), into.y());
}

}  // namespace

void Painting::drewNothing(const View& view) { drawingClasses()[&typeid(view)] = false; }

bool Painting::draws(View& view) {
  const auto [known, isNew] = drawingClasses().try_emplace(&typeid(view), true);
  if (isNew && view.keepsDrawing_) {  // one pixel tells, before a picture of the whole view is made
    QImage pixel(1, 1, QImage::Format_ARGB32_Premultiplied);
    QPainter painter(&pixel);
    view.drawRect(painter);
  }
  return known->second;
}

// Where everything is

bool Painting::refresh(View& view) {
  View* top = &view;
  while (top->superview_) top = top->superview_;
  Window* window = top->window_;
  const bool goesOn = Animating::advance(window);
  const QRectF all = window ? QRectF(QPointF(), top->bounds_.size()) : QRectF(-1e6, -1e6, 2e6, 2e6);
  locate(*top, {}, all, false, window ? &window->again_ : nullptr);
  return goesOn;
}

void Painting::locate(View& view, const QTransform& outer, const QRectF& clip, bool moved, QList<QRectF>* again) {
  auto& kept = view.kept_;
  if (!moved && !kept.changes) return;
  const int changes = std::exchange(kept.changes, 0);
  const Look look = Look::shown(view);
  const QTransform toSuperview = look.toSuperview(), place = toSuperview * outer;
  const bool visible = !view.hidden_ && look.alpha >= kInvisible, moves = moved || changes & View::Moved;

  QRectF extent = look.bounds;
  if (isVisible(look.shadow.color)) extent = grown(extent, shadowMargin(shadowInView(look)));
  if (visible) {
    const QRectF inner = view.clipsToBounds_ ? clip & place.mapRect(look.bounds) : clip;
    for (auto& each : view.subviews_) {
      locate(*each, place, inner, moves, again);
      if (!view.clipsToBounds_) extent |= each->kept_.inSuperview;
    }
  }
  if (!view.mask_.isNull()) extent &= view.maskFrame_;
  if (changes & (View::Drawn | View::Below)) kept.group = {};

  const QRectF before = kept.placed;
  kept.extent = extent;
  kept.inSuperview = visible ? toSuperview.mapRect(extent) : QRectF();
  kept.placed = visible ? place.mapRect(extent) & clip : QRectF();
  if (!again || moved) return;  // whoever moved has named the place for all below it
  if (changes & View::Moved)
    *again << before << kept.placed;
  else if (changes & View::Drawn)
    *again << (place.mapRect(kept.part.isNull() ? look.bounds : kept.part & look.bounds) & clip);
}

// Painting

void Painting::paint(QPainter& painter, View& top, const QTransform& toPixels, double scale, QRect clip) {
  painter.save();
  painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
  Painting(painter, scale).tree(top, toPixels, 1, clip);
  painter.restore();
}

std::pair<Image, QRectF> Painting::picture(View& view, double scale, QRectF part) {
  view.layoutIfNeeded();
  refresh(view);
  if (part.isNull()) part = view.kept_.extent;
  const QImage whole = group(view, Look::shown(view), part, scale);
  return {Image(whole.copy(whole.rect().adjusted(1, 1, -1, -1)), scale), part};
}

void Painting::tree(View& view, const QTransform& outer, double alpha, QRect clip) {
  if (view.hidden_) return;
  const Look look = Look::shown(view);
  alpha *= look.alpha;
  if (alpha < kInvisible) return;
  const QTransform place = look.toSuperview() * outer;
  if (!place.mapRect(view.kept_.extent).intersects(clip)) return;

  int inside = draws(view);
  for (auto& each : view.subviews_) inside += !each->hidden_;
  const int parts = isVisible(look.background) + (view.borderWidth_ > 0) + inside;
  const bool cutsOut = view.clipsToBounds_ && inside > 0 && (view.cornerRadius_ > 0 || !isUpright(place));
  if (cutsOut || !view.mask_.isNull() || (alpha < 1 && parts > 1) || Animating::dissolved(view) < 1)
    return asOne(view, look, place, alpha, clip);
  view.kept_.group = {};
  shadow(view, look, place, alpha, clip);
  body(view, look, place, alpha, clip);
}

bool Painting::hides(const View& view, const QTransform& outer, const QRect& part) {
  if (view.hidden_ || view.cornerRadius_ > 0 || !view.mask_.isNull()) return false;
  const Look look = Look::shown(view);
  const QTransform place = look.toSuperview() * outer;
  if (look.alpha < 1 || !isUpright(place) || !toPixels(place.mapRect(look.bounds)).contains(part)) return false;
  if (Animating::dissolved(view) < 1) return false;
  if (view.drawsOpaque_ || (look.background.isValid() && look.background.alpha() == 255)) return true;
  for (auto& each : view.subviews_)
    if (hides(*each, place, part)) return true;
  return false;
}

void Painting::shadow(View& view, const Look& look, const QTransform& place, double alpha, QRect clip) {
  if (!isVisible(look.shadow.color) || look.bounds.isEmpty()) return;
  const Shadow falls = shadowInView(look);
  const double margin = shadowMargin(falls), scale = scaleFor(place);
  const Shape shape{look.bounds.size(), view.cornerRadius_, view.maskedCorners_, scale};
  put(shape.shadow(falls, margin), look.bounds.topLeft() - QPointF(margin, margin), scale, place, alpha, clip);
}

void Painting::body(View& view, const Look& look, const QTransform& place, double alpha, QRect clip) {
  if (look.bounds.isEmpty() && view.subviews_.isEmpty()) return;
  const bool shaped = view.cornerRadius_ > 0 || !isUpright(place);
  const Shape shape{look.bounds.size(), view.cornerRadius_, view.maskedCorners_, scaleFor(place)};
  const QRect inner = view.clipsToBounds_ ? clip & toPixels(place.mapRect(look.bounds)) : clip;
  const QList<Ref<View>> subviews = view.subviews_;
  auto first = subviews.size();
  while (first > 0 && !hides(*subviews[first - 1], place, inner)) --first;
  if (first == 0) {  // nobody hides the view itself
    if (isVisible(look.background)) {
      if (shaped)
        put(shape.filled(look.background), look.bounds.topLeft(), shape.scale, place, alpha, clip);
      else
        fill(look.bounds, look.background, place, alpha, clip);
    }
    drawing(view, look, place, alpha, clip);
  }
  if (!inner.isEmpty())
    for (auto i = std::max<qsizetype>(0, first - 1); i < subviews.size(); ++i) tree(*subviews[i], place, alpha, inner);
  if (const auto* scroll = view.clipsToBounds_ ? dynamic_cast<const ScrollView*>(&view) : nullptr)
    for (const QRectF& bar : scroll->indicators(look.bounds)) {
      const Shape round{bar.size(), std::min(bar.width(), bar.height()) / 2, AllCorners, shape.scale};
      put(round.filled(kIndicatorColor), bar.topLeft(), round.scale, place, alpha, inner);
    }

  if (view.borderWidth_ <= 0 || !isVisible(view.borderColor_)) return;
  if (shaped) {
    put(shape.rim(view.borderColor_, view.borderWidth_), look.bounds.topLeft(), shape.scale, place, alpha, clip);
  } else {
    const QRectF b = look.bounds;
    const double w = std::max(view.borderWidth_, 1 / shape.scale);
    for (auto& side :
         {QRectF(b.x(), b.y(), b.width(), w), QRectF(b.x(), b.bottom() - w, b.width(), w),
          QRectF(b.x(), b.y() + w, w, b.height() - 2 * w), QRectF(b.right() - w, b.y() + w, w, b.height() - 2 * w)})
      fill(side, view.borderColor_, place, alpha, clip);
  }
}

void Painting::drawing(View& view, const Look& look, const QTransform& place, double alpha, QRect clip) {
  if (look.bounds.isEmpty() || view.bounds_.isEmpty() || !draws(view)) return;
  const double scale = scaleFor(place);
  const QSizeF size = view.bounds_.size();
  if (!view.keepsDrawing_ || size.width() * size.height() * scale * scale > kKeptPixels) {
    useClip(clip & toPixels(place.mapRect(look.bounds)));
    painter_.save();
    painter_.setOpacity(alpha);
    painter_.setTransform(place);
    view.drawRect(painter_);
    painter_.restore();
    return;
  }
  auto& kept = view.kept_;
  if (kept.drawn.isNull() || kept.drawnScale != scale) {
    QImage picture(int(std::ceil(size.width() * scale - 1e-6)) + 2, int(std::ceil(size.height() * scale - 1e-6)) + 2,
                   QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    {
      QPainter painter(&picture);
      painter.setRenderHints(painter_.renderHints() | QPainter::SmoothPixmapTransform);
      painter.translate(1, 1);
      painter.scale(scale, scale);
      painter.translate(-view.bounds_.topLeft());
      painter.setClipRect(view.bounds_);
      view.drawRect(painter);
    }
    kept.drawn = picture;
    kept.drawnScale = scale;
  }
  // While the size is animated, the picture of the final size stands in.
  if (size == look.bounds.size())
    put(kept.drawn, look.bounds.topLeft(), scale, place, alpha, clip);
  else
    put(kept.drawn, {}, scale, stretch(size, fitted(size, look.bounds, view.contentMode_)) * place, alpha, clip);
}

// Alpha, masks and turned or rounded clips count for the whole subtree, so it becomes one picture first.
void Painting::asOne(View& view, const Look& look, const QTransform& place, double alpha, QRect clip) {
  auto& kept = view.kept_;
  const double scale = scaleFor(place), dissolved = Animating::dissolved(view);
  QRectF part = kept.extent;
  const bool whole = part.width() * part.height() * scale * scale <= kKeptPixels;
  if (!whole) part &= grown(place.inverted().mapRect(QRectF(clip)), 1);
  if (kept.group.isNull() || kept.groupScale != scale || kept.groupPart != part) {
    kept.group = group(view, look, part, scale);
    kept.groupScale = scale;
    kept.groupPart = part;
  }
  if (dissolved >= 1) return put(kept.group, part.topLeft(), scale, place, alpha, clip);
  auto faded = [&](double share, const QImage& picture, const QTransform& where) {
    QImage image(kept.group.size(), QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setOpacity(share);
    painter.setTransform(where);
    painter.drawImage(0, 0, picture);
    return image;
  };
  const QRectF before = view.moves_->beforeFrame.translated(-part.topLeft());
  QImage mixed = faded(dissolved, kept.group, {});
  QPainter painter(&mixed);
  painter.setCompositionMode(QPainter::CompositionMode_Plus);
  painter.drawImage(0, 0,
                    faded(1 - dissolved, view.moves_->before.pixels,
                          stretch(view.moves_->before.pixels.size(), before) * QTransform::fromScale(scale, scale) *
                              QTransform::fromTranslate(1, 1)));
  painter.end();
  put(mixed, part.topLeft(), scale, place, alpha, clip);
}

QImage Painting::group(View& view, const Look& look, const QRectF& part, double scale) {
  QImage picture(int(std::ceil(part.width() * scale - 1e-6)) + 2, int(std::ceil(part.height() * scale - 1e-6)) + 2,
                 QImage::Format_ARGB32_Premultiplied);
  if (picture.isNull()) return picture;
  picture.fill(Qt::transparent);
  const QTransform place = QTransform::fromTranslate(-part.x(), -part.y()) * QTransform::fromScale(scale, scale) *
                           QTransform::fromTranslate(1, 1);
  QPainter painter(&picture);
  painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
  Painting painting(painter, scale);
  const QRect all = picture.rect();
  painting.body(view, look, place, 1, all);
  auto keepOnly = [&](const QImage& shape, double shapeScale, const QTransform& shapePlace) {
    QImage mask(picture.size(), QImage::Format_ARGB32_Premultiplied);
    mask.fill(Qt::transparent);
    {
      QPainter into(&mask);
      Painting(into, scale).put(shape, {}, shapeScale, shapePlace, 1, all);
    }
    painting.useClip(all);
    painter.resetTransform();
    painter.setOpacity(1);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.drawImage(0, 0, mask);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
  };
  if (view.clipsToBounds_ && view.cornerRadius_ > 0) {
    const Shape shape{look.bounds.size(), view.cornerRadius_, view.maskedCorners_, scale};
    keepOnly(shape.filled(Qt::black).whole(), scale,
             QTransform::fromTranslate(look.bounds.x(), look.bounds.y()) * place);
  }
  painting.shadow(view, look, place, 1, all);
  if (!view.mask_.isNull()) {
    const QImage mask = maskOf(view.mask_.pixels);
    QImage airy(mask.width() + 2, mask.height() + 2, QImage::Format_ARGB32_Premultiplied);
    airy.fill(Qt::transparent);
    QPainter(&airy).drawImage(1, 1, mask);
    keepOnly(airy, 1, stretch(mask.size(), view.maskFrame_) * place);
  }
  return picture;
}

// Ways to pixels

void Painting::useClip(QRect clip) {
  painter_.resetTransform();
  if (clip == clip_) return;
  painter_.setClipRect(clip);
  clip_ = clip;
}

void Painting::fill(const QRectF& rect, const QColor& color, const QTransform& place, double alpha, QRect clip) {
  useClip(clip);
  painter_.setOpacity(alpha);
  painter_.fillRect(toPixels(place.mapRect(rect)), color);
}

// Sets the painter up for a picture of `scale` pixels a point. Answers whether its pixels fall on the painter's.
bool Painting::aim(QPointF corner, double scale, const QTransform& place, double alpha, QRect clip) {
  QTransform m =
      QTransform::fromScale(1 / scale, 1 / scale) * QTransform::fromTranslate(corner.x(), corner.y()) * place;
  const bool sharp = isUpright(m) && std::abs(m.m11() - 1) < 1e-4 && std::abs(m.m22() - 1) < 1e-4;
  if (sharp) m = QTransform::fromTranslate(std::floor(m.dx() + 0.5), std::floor(m.dy() + 0.5));
  useClip(clip);
  painter_.setOpacity(alpha);
  painter_.setTransform(m);
  painter_.setRenderHint(QPainter::SmoothPixmapTransform, !sharp);
  return sharp;
}

// Pictures have one pixel of air around them.
void Painting::put(const QImage& picture, QPointF corner, double scale, const QTransform& place, double alpha,
                   QRect clip) {
  if (picture.isNull()) return;
  aim(corner, scale, place, alpha, clip);
  painter_.drawImage(QPointF(-1, -1), picture);
}

void Painting::put(const ShapePicture& picture, QPointF corner, double scale, const QTransform& place, double alpha,
                   QRect clip) {
  constexpr double kWorthPieces = 200 * 200;  // pixels
  if (picture.small.isNull()) return;
  if (aim(corner, scale, place, alpha, clip) && double(picture.columns) * picture.rows > kWorthPieces)
    picture.drawInPieces(painter_, {-1, -1});
  else
    painter_.drawImage(QPointF(-1, -1), picture.whole());
}

// Pictures are kept at the scale at which they are shown, in steps of two, so that a growing view isn't drawn anew with
// every frame.
double Painting::scaleFor(const QTransform& place) const {
  const double size = std::sqrt(std::abs(place.m11() * place.m22() - place.m12() * place.m21())) / scale_;
  if (size <= 0) return scale_;
  return scale_ * std::exp2(std::clamp(std::ceil(std::log2(size) - 0.4), -3., 2.));
}
