#include "ui/canvas/input/color_loupe.h"

#include <algorithm>
#include <cmath>

#include "engine/engine.h"
#include "kit/animate.h"
#include "kit/overlay.h"
#include "ui/canvas/quillora_view.h"

namespace {

constexpr double kAboveFinger = 50;  // points
constexpr double kNearEdge = 150;    // where the upright loupe would leave the screen
constexpr double kStays = 10;        // points
constexpr double kRightClick = 0.5;  // seconds; held longer, the button means the colour

}  // namespace

void ColorLoupe::begin(const QuilloraTouch& sample, Reason reason, std::function<void()> escape) {
  cancel();
  waiting_ = sample;
  reason_ = reason;
  opened_ = loop().now();
  start_ = sample.point;
  const QSize half = (view_.sceneSize() / 2).toSize();
  width_ = half.width();
  height_ = half.height();
  loupe_ = make<QuilloraColorPickerView>();
  auto answer = [this, view = Weak<QuilloraView>(&view_), loupe = Weak<View>(loupe_.get()), escape](Bytes pixels) {
    if (view && loupe) previewReady(pixels, escape);  // else the finger has lifted in the meantime
  };
  Engine_GetPreviewRawDataWithChecker(hostAnswer("onPreviewRawDataReady", answer), width_, height_, 0);
  view_.setNeedsDisplay();
}

void ColorLoupe::previewReady(Bytes pixels, std::function<void()> escape) {
  if (!pixels || pixels->size() < std::size_t(width_) * height_ * 4) return;
  pixels_ = pixels;
  loupe_->setTransform(view_.transform().inverted());
  view_.addSubview(loupe_);
  presentOverlay(*loupe_, {.cancel = std::move(escape), .modal = false});
  const auto sample = *std::exchange(waiting_, {});
  updateLongPressingWithTouch(sample);
}

void ColorLoupe::updateLongPressingWithTouch(const QuilloraTouch& sample) {
  if (!canAcceptTouchForColorPicker()) return;
  location_ = sample.point;
  const QTransform upright = view_.transform().inverted();
  const bool hidesTheSpot = !sample.touch || sample.touch->kind() == TouchKind::Finger;
  const QPointF above = upright.map(QPointF(0, hidesTheSpot ? -kAboveFinger : 0)) - upright.map(QPointF());
  const QPointF centre = sample.point / view_.contentScaleFactor() + above;
  loupe_->setCenter(centre);
  turnIntoScreen(centre);
  loupe_->setColor(colorAt(centre));
}

// Near the top edge the colour would be off the screen: it then lies beside the finger, on the inner side.
void ColorLoupe::turnIntoScreen(QPointF centre) {
  const View* screen = view_.superview();
  const QPointF there = screen ? view_.convertPointToView(centre, screen) : centre;
  const double width = screen ? screen->width() : view_.width();
  const QTransform upright = view_.transform().inverted();
  QTransform wanted = upright;
  if (there.y() < kNearEdge) {
    const bool turned = loupe_->transform() != upright;
    if (turned && there.x() >= kNearEdge && there.x() <= width - kNearEdge) return;
    wanted = QTransform().rotate(there.x() < width / 2 ? 90 : -90) * upright;
  }
  if (wanted != loupe_->transform()) animate({.seconds = 0.5}, [&] { loupe_->setTransform(wanted); });
}

QColor ColorLoupe::colorAt(QPointF centre) const {
  const QRectF frame = view_.quilloraFrame();
  const QPointF p = centre * view_.contentScaleFactor() - frame.topLeft();
  if (!QRectF({}, frame.size()).contains(p)) return {};  // the table
  auto index = [](double position, double length, int count) {
    return std::clamp(int(std::floor(position * count / std::max(length, 1.0))), 0, count - 1);
  };
  const int column = index(p.x(), frame.width(), width_), row = index(p.y(), frame.height(), height_);
  const std::uint8_t* pixel = pixels_->data() + (std::size_t(row) * width_ + column) * 4;
  return QColor(pixel[0], pixel[1], pixel[2], pixel[3]);
}

// Ink of the paper's colour can't be seen, and is hardly ever meant: a finger hesitates there, or a right click looks
// for a menu.
bool ColorLoupe::isMeant() const {
  const QPointF way = (location_ - start_) / view_.contentScaleFactor();
  if (reason_ == Reason::Asked || std::hypot(way.x(), way.y()) > kStays) return true;
  if (reason_ == Reason::RightButton && loop().now() - opened_ >= kRightClick) return true;
  const QPointF spot = loupe_->center() * view_.contentScaleFactor();
  return Engine_IsPainted(float(spot.x()), float(spot.y()));
}

void ColorLoupe::quitLongPressing() {
  const QColor color = canAcceptTouchForColorPicker() && isMeant() ? loupe_->color() : QColor();
  cancel();
  if (color.isValid()) view_.quilloraDelegate->viewDidPickColor(view_, color);
}

void ColorLoupe::cancel() {
  if (loupe_) loupe_->removeFromSuperview();
  loupe_.reset();
  waiting_.reset();
  pixels_.reset();
}
