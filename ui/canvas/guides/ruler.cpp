#include "ui/canvas/guides/ruler.h"

#include <QLoggingCategory>

#include "document/drawing/current_paper.h"
#include "services/app.h"
#include "ui/canvas/canvas_frame.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {

Q_LOGGING_CATEGORY(log, "quillora.guides", QtInfoMsg)

constexpr double kHalo = 120, kDash = 8;  // points
constexpr double kRest = 0.15;            // seconds after the last step of a zoom

// Opaque red where paint may go. `shown` is the document's place in the path's space.
QByteArray maskPixels(const QPainterPath& path, QRectF shown, QSize document) {
  QByteArray bytes(qsizetype(document.width()) * document.height() * 4, 0);
  QImage mask(reinterpret_cast<uchar*>(bytes.data()), document.width(), document.height(),
              QImage::Format_RGBA8888_Premultiplied);
  QPainter painter(&mask);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(0, document.height());  // the engine reads the bottom row first
  painter.scale(document.width() / shown.width(), -document.height() / shown.height());
  painter.translate(-shown.topLeft());
  painter.fillPath(path, Qt::red);
  painter.end();
  return bytes;
}

}  // namespace

QuilloraRuler::QuilloraRuler(QuilloraView& canvas)
    : canvas_(canvas),
      horizontalAngle_(-turnOf(canvas.transform())),
      bounds_(canvas.bounds()),
      frame_(canvas.quilloraFrame()) {}

void QuilloraRuler::setBounds(QRectF bounds) {
  bounds_ = bounds;
  rebuild();
}

void QuilloraRuler::setOption(DrawOption option) {
  option_ = option;
  rebuild();
}

void QuilloraRuler::rebuild() {
  buildPathsFromRect(bounds_ | shownDocument());
  changed();
}

QPointF QuilloraRuler::locate(const Ref<Touch>& touch) const {
  return clampedInto(touch->locationInView(&canvas_), bounds_);
}

void QuilloraRuler::keepInReach(const QList<QPointF>& grips) {
  if (isActive() || !isUpdateAllowed()) return;
  const QRectF reach = bounds_.adjusted(kGrabRadius, kGrabRadius, -kGrabRadius, -kGrabRadius);
  auto wayBack = [&](QPointF grip) { return clampedInto(grip, reach) - grip; };
  const QPointF way = wayBack(std::ranges::min(grips, {}, [&](QPointF grip) { return lengthOf(wayBack(grip)); }));
  if (way.isNull()) return;
  for (double y = bounds_.top(); y <= bounds_.bottom(); y += kGrabRadius)
    for (double x = bounds_.left(); x <= bounds_.right(); x += kGrabRadius)
      if (hitTest({x, y})) return;  // a part of it will do
  follow(QTransform::fromTranslate(way.x(), way.y()));
  rebuild();
}

QRectF QuilloraRuler::shownDocument() const {
  const double scale = canvas_.contentScaleFactor();
  return {frame_.topLeft() / scale, frame_.size() / scale};
}

void QuilloraRuler::modifyTouch(QuilloraTouch& sample) {
  const bool begins = sample.state == QuilloraTouch::Began;
  if (begins && maskIsStale_) generateMaskIfNeeded();
  if (!isUpdateAllowed() || Engine_HasSticker()) return;  // a finger that moves a sticker draws no line
  const double scale = canvas_.contentScaleFactor();
  sample.point = bend(sample.point / scale, begins) * scale;
}

void QuilloraRuler::viewFrameDidChangeFrom(QuilloraView&, QRectF from, QRectF to) {
  if (from == to) return;
  frame_ = to;
  follow(frameChange(from, to, canvas_.contentScaleFactor()));
  rebuild();
  if (isUpdateAllowed()) return;
  maskIsStale_ = true;  // what a guide measures on the screen has another size on the sheet now
  renewMaskAtRest();
}

// --- The mask -------------------------------------------------------------------------------------------------------

void QuilloraRuler::renewMaskAtRest() {
  loop().after(kRest, this, "mask",
               [this] { canvas_.state() == QuilloraView::Idle ? generateMaskIfNeeded() : renewMaskAtRest(); });
}

QPainterPath QuilloraRuler::outside(QRectF within) const {
  QPainterPath path;  // even-odd
  path.addRect((within | areaPath_.boundingRect()).adjusted(-1, -1, 1, 1));
  path.addPath(areaPath_);
  return path;
}

QPainterPath QuilloraRuler::maskPath() const {
  if (isUpdateAllowed() || areaPath_.isEmpty()) return {};
  return masksOutside() ? outside(shownDocument()) : areaPath_;
}

void QuilloraRuler::generateMaskIfNeeded() {
  maskIsStale_ = false;
  loop().cancel(this, "mask");
  QByteArray pixels;
  const QRectF shown = shownDocument();
  if (const QPainterPath path = maskPath(); !path.isEmpty() && !shown.isEmpty()) {
    qCDebug(log, "Will generate a new mask!");
    const QSizeF size = canvas_.documentSize();
    pixels = maskPixels(path, shown, {int(size.width()), int(size.height())});
  }
  QuilloraEngineWrapper::sharedInstance().setMaskPixels(pixels);
  canvas_.setNeedsDisplay();
}

// --- Drawing --------------------------------------------------------------------------------------------------------

QColor QuilloraRuler::regionTint() {
  const auto& paper = CurrentPaper::shared().paperColor();
  const float white = std::min({paper[0], paper[1], paper[2]}) > 0.94f ? 0.9f : 1;  // white is lost on a white sheet
  return QColor::fromRgbF(white, white, white, 0.6f);
}

void QuilloraRuler::drawRect(QPainter& painter) const {
  drawAreaPathInRect(painter);
  if (isUpdateAllowed()) drawLinePathInRect(painter);
}

QRectF QuilloraRuler::extent() const {
  const double line = 2, beside = isUpdateAllowed() ? kTick : kHalo;
  return grown(linePath_.bounds(), beside + line) | grown(areaPath_.boundingRect(), line);
}

void QuilloraRuler::drawAreaPathInRect(QPainter& painter) const {
  if (isUpdateAllowed() || masksOutside())
    painter.fillPath(areaPath_, regionTint());
  else
    drawHalo(painter, areaPath_);
}

void QuilloraRuler::drawHalo(QPainter& painter, const QPainterPath& outline) const {
  painter.save();
  painter.setClipPath(masksOutside() ? areaPath_ : outside(bounds_), Qt::IntersectClip);
  painter.strokePath(outline, QPen(regionTint(), 2 * kHalo, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter.restore();
}

void QuilloraRuler::drawLine(QPainter& painter, const QPainterPath& path) const {
  painter.strokePath(path, QPen(lineStrokeColor(), 1));
}

void QuilloraRuler::drawFadingLine(QPainter& painter, const QPainterPath& path, QColor color, QPointF from,
                                   QPointF way) {
  QLinearGradient fade(from, from + unitOf(way) * kFadeLength);
  fade.setColorAt(0, color);
  color.setAlpha(0);
  fade.setColorAt(1, color);
  painter.strokePath(path, QPen(fade, 1));
}

void QuilloraRuler::drawLinePathInRect(QPainter& painter) const {
  if (isUpdateAllowed()) return drawLine(painter, linePath_.painterPath());
  QPen pen(Qt::black, 1, Qt::CustomDashLine, Qt::FlatCap);
  pen.setDashPattern({kDash, kDash});
  pen.setDashOffset(dashesPhase_);
  painter.strokePath(linePath_.painterPath(), pen);
}

void QuilloraRuler::increaseDashesPhaseInView(View& view) {
  dashesPhase_ = (dashesPhase_ + 2) % int(2 * kDash);
  view.setNeedsDisplay();
}
