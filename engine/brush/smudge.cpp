#include "engine/brush/smudge.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "engine/host.h"
#include "engine/layers/layer.h"

namespace engine {
namespace {

constexpr int kWidest = 1024;           // pixels
constexpr int kTurns = 25;              // ways to hold a finger that turns
constexpr float kShortestStep = 0.5f;   // pixels
constexpr float kSmallestFlow = 0.01f;  // shorter steps look the same, but a wide finger would need seconds for them
constexpr float kFarthestJitter = 10;   // widths
constexpr float kWholeTurn = 2 * std::numbers::pi_v<float>;

float Smallest(Vec2 scale) { return std::min(scale.x, scale.y); }
int WholePixels(float points, Vec2 pixelsOfPoint) {
  return static_cast<int>(std::ceil(std::clamp<float>(points * Smallest(pixelsOfPoint), 1, kWidest)));
}

// The picture's mask at a point between its pixels; nothing around it.
float MaskAt(const Image& picture, float x, float y) {
  const int left = static_cast<int>(std::floor(x)), top = static_cast<int>(std::floor(y));
  const float right = x - static_cast<float>(left), lower = y - static_cast<float>(top);
  const auto at = [&](int column, int row) -> float {
    if (column < 0 || row < 0 || column >= picture.width || row >= picture.height) return 0;
    const std::size_t pixel = static_cast<std::size_t>(row) * picture.width + column;
    return picture.pixels[(pixel + 1) * picture.channels - 1];  // the last channel is the mask
  };
  const float upperRow = at(left, top) * (1 - right) + at(left + 1, top) * right;
  const float lowerRow = at(left, top + 1) * (1 - right) + at(left + 1, top + 1) * right;
  return (upperRow * (1 - lower) + lowerRow * lower) / 255;
}

}  // namespace

Smudge::Smudge(StrokeContext& context) : context_(context), pixelsOfPoint_(context.contentScale) {}

void Smudge::SetBrushName(const std::string& name) {
  pictureName_ = name;
  fingersAreCurrent_ = false;
}
void Smudge::SetWidth(float points) {
  points_ = points;
  fingersAreCurrent_ = false;
}
std::optional<float> Smudge::GetWidth() const {
  return static_cast<float>(WholePixels(points_, context_.contentScale)) / Smallest(context_.contentScale);
}
bool Smudge::SetOpacity(float value) {
  opacity = value;
  return true;
}
void Smudge::SetAngleJitter(float jitter) {
  angleJitter_ = jitter;
  fingersAreCurrent_ = false;
}
void Smudge::SetKeyValue(Key key, float value) {
  if (key == Key::Width) SetWidth(value);
  if (key == Key::ColorA) opacity = value;
}

float Smudge::Random(float from, float to) {
  return from + (to - from) * static_cast<float>((context_.random() >> 8) % 1001) / 1000;
}

void Smudge::MakeFingers() {
  fingersAreCurrent_ = true;
  width_ = WholePixels(points_, pixelsOfPoint_);
  const bool turns = angleJitter_ != 0;
  side_ = turns ? static_cast<int>(std::ceil(static_cast<float>(width_) * std::numbers::sqrt2_v<float>)) : width_;
  fingers_.clear();
  const Bytes file = pictureName_.empty() ? nullptr : Asset_Open(pictureName_);
  const std::optional<Image> picture = file ? Png_Decode(*file) : std::nullopt;
  if (!picture) return;

  fingers_.resize(turns ? kTurns : 1);
  const float middle = static_cast<float>(side_) / 2, half = static_cast<float>(width_) / 2;
  const float scaleX = static_cast<float>(picture->width) / static_cast<float>(width_);
  const float scaleY = static_cast<float>(picture->height) / static_cast<float>(width_);
  for (Finger& finger : fingers_) {
    const float angle = turns ? Random(-angleJitter_, angleJitter_) * kWholeTurn / 2 : 0;
    const float c = std::cos(angle), s = std::sin(angle);
    finger.mask.reserve(static_cast<std::size_t>(side_) * side_);
    for (int row = side_ - 1; row >= 0; --row)  // as the layer: bottom row first
      for (int column = 0; column < side_; ++column) {
        const float x = static_cast<float>(column) + 0.5f - middle, y = static_cast<float>(row) + 0.5f - middle;
        const float u = x * c + y * s, v = y * c - x * s;
        finger.mask.push_back(MaskAt(*picture, (u + half) * scaleX - 0.5f, (v + half) * scaleY - 0.5f));
        if (!turns) continue;
        const int fromColumn = static_cast<int>(std::floor(u + middle));
        const int fromRow = side_ - 1 - static_cast<int>(std::floor(v + middle));
        const bool inside = fromColumn >= 0 && fromRow >= 0 && fromColumn < side_ && fromRow < side_;
        finger.origin.push_back(inside ? fromRow * side_ + fromColumn : -1);
      }
  }
}

std::vector<int> Smudge::UprightPixels(const Placement& placement) const {
  std::vector<int> upright;
  if (placement.IsUpright()) return upright;
  upright.reserve(static_cast<std::size_t>(side_) * side_);
  const float middle = static_cast<float>(side_) / 2;
  for (int row = side_ - 1; row >= 0; --row)
    for (int column = 0; column < side_; ++column) {
      const float x = static_cast<float>(column) + 0.5f - middle, y = static_cast<float>(row) + 0.5f - middle;
      const int fromColumn = static_cast<int>(std::floor(x * placement.x.x + y * placement.x.y + middle));
      const int fromRow = static_cast<int>(std::floor(x * placement.y.x + y * placement.y.y + middle));
      const bool inside = fromColumn >= 0 && fromRow >= 0 && fromColumn < side_ && fromRow < side_;
      upright.push_back(inside ? (side_ - 1 - fromRow) * side_ + fromColumn : -1);
    }
  return upright;
}

void Smudge::CompositeStrokeLayer(Layer& target) {
  layer_ = &target;
  Vec2 scale = context_.contentScale;
  if (const Layer* canvas = context_.drawingLayer) {  // the target may have a size of its own
    scale.x *= float(target.width()) / float(canvas->width());
    scale.y *= float(target.height()) / float(canvas->height());
  }
  if (scale != std::exchange(pixelsOfPoint_, scale)) fingersAreCurrent_ = false;
  alphaLocked_ = target.IsAlphaLocked();
  pixels_.Take(target);
  region_.clear();
  if (context_.drawingLayer) region_ = context_.drawingLayer->ReadRegion(pixels_.width(), pixels_.height());
  begun_ = false;
  touches_.clear();
}

Rect Smudge::StrokeSegment(const Segment& segment) {
  if (!layer_) return {};
  if (!fingersAreCurrent_) {
    MakeFingers();
    begun_ = false;
    touches_.clear();
  }
  const Vec2 scale = pixelsOfPoint_;
  const Vec2 end{segment.to.x * scale.x, segment.to.y * scale.y};
  const bool first = !begun_;
  if (first) position_ = {segment.from.x * scale.x, segment.from.y * scale.y};
  const float length = Length(end - position_);
  if (!(length > 0)) return {};

  begun_ = true;
  const Vec2 start = position_;
  const float step = std::max(std::max(flow, kSmallestFlow) * static_cast<float>(width_), kShortestStep);
  Rect touched;
  for (float walked = first ? 0 : step; walked < length; walked += step) {
    position_ = start + (end - start) * (walked / length);
    Step(touched);
  }
  if (touched.IsEmpty()) return {};
  const float top = static_cast<float>(pixels_.height()) - touched.y - touched.height;
  return {touched.x / scale.x, top / scale.y, touched.width / scale.x, touched.height / scale.y};
}

void Smudge::Step(Rect& touched) {
  const auto placements = PlacementsOf(context_, {position_.x / pixelsOfPoint_.x, position_.y / pixelsOfPoint_.y});
  if (touches_.size() != placements.size()) {
    touches_.assign(placements.size(), {});
    for (std::size_t i = 0; i < touches_.size(); ++i) touches_[i].upright = UprightPixels(placements[i]);
  }
  Vec2 shift;
  if (positionJitter >= 0.00001f) {
    const float far = static_cast<float>(width_) * std::min(positionJitter, kFarthestJitter) / 2;
    shift = {Random(-far, far), Random(-far, far)};
  }
  const Finger* finger = fingers_.empty() ? nullptr : &fingers_[(context_.random() >> 8) % fingers_.size()];
  for (std::size_t i = 0; i < touches_.size(); ++i) {
    Smear(touches_[i], placements[i], shift, finger);
    touched.Unite(touches_[i].changed);
  }
}

void Smudge::Smear(Touch& touch, const Placement& placement, Vec2 shift, const Finger* finger) {
  const float half = static_cast<float>(side_) / 2, height = static_cast<float>(pixels_.height());
  int x = static_cast<int>(std::lround(placement.center.x * pixelsOfPoint_.x - half));
  int y = static_cast<int>(std::lround(height - placement.center.y * pixelsOfPoint_.y - half));
  pixels_.Read(x, y, side_, read_);
  if (touch.carried.empty()) {
    touch.carried = read_;
    return;
  }
  if (shift == Vec2{}) {
    mixed_ = read_;
  } else {
    x += static_cast<int>(placement.x.x * shift.x + placement.y.x * shift.y);
    y -= static_cast<int>(placement.x.y * shift.x + placement.y.y * shift.y);
    pixels_.Read(x, y, side_, mixed_);
  }

  const FinePixels::Square* from = &touch.carried;
  if (finger && !finger->origin.empty()) {
    turned_ = touch.carried;
    for (std::size_t i = 0; i < turned_.size(); ++i)
      if (const int origin = finger->origin[i]; origin >= 0) turned_[i] = touch.carried[origin];
    from = &turned_;
  }
  FindShares(touch, finger, x, y);
  for (std::size_t i = 0; i < mixed_.size(); ++i) {
    const unsigned alpha = mixed_[i][3];
    mixed_[i] = FinePixels::Mix((*from)[i], mixed_[i], static_cast<unsigned>(shares_[i]));
    if (!alphaLocked_ || mixed_[i][3] == alpha) continue;
    // The colour moves, the shape stays.
    const FinePixels::Pixel moved = mixed_[i];
    for (std::size_t c = 0; c < 4; ++c)
      mixed_[i][c] = moved[3] ? static_cast<std::uint16_t>(moved[c] * alpha / moved[3]) : 0;
  }
  PickUp(touch.carried);
  touch.changed.Unite(pixels_.Write(x, y, side_, mixed_));
}

void Smudge::FindShares(const Touch& touch, const Finger* finger, int x, int y) {
  const float most = 256 * std::clamp(opacity, 0.0f, 1.0f);
  shares_.assign(mixed_.size(), static_cast<int>(most));
  if (finger && touch.upright.empty()) {
    for (std::size_t i = 0; i < shares_.size(); ++i) shares_[i] = static_cast<int>(most * finger->mask[i]);
  } else if (finger) {
    for (std::size_t i = 0; i < shares_.size(); ++i)
      shares_[i] = touch.upright[i] < 0 ? 0 : static_cast<int>(most * finger->mask[touch.upright[i]]);
  }
  if (region_.empty()) return;
  int* share = shares_.data();
  for (int row = y; row < y + side_; ++row)
    for (int column = x; column < x + side_; ++column, ++share) {
      const std::size_t line = std::clamp(row, 0, pixels_.height() - 1);
      *share = *share * region_[line * pixels_.width() + std::clamp(column, 0, pixels_.width() - 1)] / 255;
    }
}

void Smudge::PickUp(FinePixels::Square& carried) const {
  const auto kept = static_cast<unsigned>(256 * std::clamp(retention, 0.0f, 1.0f));
  if (kept == 0) {
    carried = read_;
    return;
  }
  for (std::size_t i = 0; i < carried.size(); ++i) carried[i] = FinePixels::Mix(carried[i], read_[i], kept);
}

bool Smudge::FlushSegment(bool, Rect&) {
  for (Touch& touch : touches_)
    if (const Rect changed = std::exchange(touch.changed, {}); !changed.IsEmpty()) pixels_.PutBack(*layer_, changed);
  return true;
}

}  // namespace engine
