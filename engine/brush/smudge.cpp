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

void Smudge::CompositeStrokeLayer(Layer& target) {
  layer_ = &target;
  layerWidth_ = target.width(), layerHeight_ = target.height();
  Vec2 scale = context_.contentScale;
  if (const Layer* canvas = context_.drawingLayer) {  // the target may have a size of its own
    scale.x *= float(layerWidth_) / float(canvas->width());
    scale.y *= float(layerHeight_) / float(canvas->height());
  }
  if (scale != std::exchange(pixelsOfPoint_, scale)) fingersAreCurrent_ = false;
  alphaLocked_ = target.IsAlphaLocked();
  pixels_.resize(static_cast<std::size_t>(layerWidth_) * layerHeight_);
  target.ReadPixels(0, 0, layerWidth_, layerHeight_, reinterpret_cast<std::uint8_t*>(pixels_.data()));
  region_.clear();
  if (context_.drawingLayer) region_ = context_.drawingLayer->ReadRegion(layerWidth_, layerHeight_);
  carries_ = false;
  changed_ = {};
}

Rect Smudge::StrokeSegment(const Segment& segment) {
  if (!layer_) return {};
  if (!fingersAreCurrent_) {
    MakeFingers();
    carries_ = false;
  }
  const Vec2 scale = pixelsOfPoint_;
  const Vec2 end{segment.to.x * scale.x, segment.to.y * scale.y};
  const bool first = !carries_;
  if (first) position_ = {segment.from.x * scale.x, segment.from.y * scale.y};
  const float length = Length(end - position_);
  if (!(length > 0)) return {};

  const Vec2 start = position_;
  const float step = std::max(std::max(flow, kSmallestFlow) * static_cast<float>(width_), kShortestStep);
  for (float walked = first ? 0 : step; walked < length; walked += step) {
    position_ = start + (end - start) * (walked / length);
    Step();
  }
  const float reach = static_cast<float>(side_) / 2 * (1 + std::min(positionJitter, kFarthestJitter)) + 1;
  const Vec2 low{std::min(start.x, position_.x) - reach, std::min(start.y, position_.y) - reach};
  const Vec2 high{std::max(start.x, position_.x) + reach, std::max(start.y, position_.y) + reach};
  return {low.x / scale.x, low.y / scale.y, (high.x - low.x) / scale.x, (high.y - low.y) / scale.y};
}

void Smudge::Step() {
  int x = static_cast<int>(std::lround(position_.x - static_cast<float>(side_) / 2));
  int y = static_cast<int>(std::lround(static_cast<float>(layerHeight_) - position_.y - static_cast<float>(side_) / 2));
  Read(x, y, read_);
  if (!carries_) {  // the first touch only picks up
    carries_ = true;
    carried_ = read_;
    return;
  }
  const std::vector<Pixel>* under = &read_;
  if (positionJitter >= 0.00001f) {
    const float far = static_cast<float>(width_) * std::min(positionJitter, kFarthestJitter) / 2;
    x += static_cast<int>(Random(-far, far)), y += static_cast<int>(Random(-far, far));
    Read(x, y, under_);
    under = &under_;
  }

  const Finger* finger = fingers_.empty() ? nullptr : &fingers_[(context_.random() >> 8) % fingers_.size()];
  const bool turned = finger && !finger->origin.empty();
  mixed_ = *under;
  for (std::size_t i = 0; i < mixed_.size(); ++i) {
    int share = static_cast<int>(256 * std::clamp(finger ? opacity * finger->mask[i] : opacity, 0.0f, 1.0f));
    if (!region_.empty()) share = share * RegionAt(x + int(i) % side_, y + int(i) / side_) / 255;
    if (share == 0) continue;
    const Pixel from = carried_[turned && finger->origin[i] >= 0 ? finger->origin[i] : i];
    Pixel& to = mixed_[i];
    const auto mix = [share](int a, int b) { return (a * share + b * (256 - share) + 128) >> 8; };
    int r = mix(from.r, to.r), g = mix(from.g, to.g), b = mix(from.b, to.b), a = mix(from.a, to.a);
    if (alphaLocked_ && a != to.a) {  // the colour moves, the shape stays
      if (a == 0) continue;
      r = r * to.a / a;
      g = g * to.a / a;
      b = b * to.a / a;
      a = to.a;
    }
    to = {static_cast<std::uint8_t>(r), static_cast<std::uint8_t>(g), static_cast<std::uint8_t>(b),
          static_cast<std::uint8_t>(a)};
  }
  PickUp();
  Write(x, y, mixed_);
}

void Smudge::PickUp() {
  const int kept = static_cast<int>(256 * std::clamp(retention, 0.0f, 1.0f));
  if (kept == 0) return carried_.swap(read_);
  // Rounded toward what is found, or a last trace would be carried for ever.
  const auto mix = [kept](int own, int found) { return static_cast<std::uint8_t>(found + (own - found) * kept / 256); };
  for (std::size_t i = 0; i < carried_.size(); ++i) {
    const Pixel own = carried_[i], found = read_[i];
    carried_[i] = {mix(own.r, found.r), mix(own.g, found.g), mix(own.b, found.b), mix(own.a, found.a)};
  }
}

int Smudge::RegionAt(int x, int y) const {
  const auto row = static_cast<std::size_t>(std::clamp(y, 0, layerHeight_ - 1));
  return region_[row * layerWidth_ + std::clamp(x, 0, layerWidth_ - 1)];
}

// Beyond the layer its edge goes on.
void Smudge::Read(int x, int y, std::vector<Pixel>& dab) const {
  dab.resize(static_cast<std::size_t>(side_) * side_);
  Pixel* out = dab.data();
  for (int row = y; row < y + side_; ++row) {
    const Pixel* line = &pixels_[static_cast<std::size_t>(std::clamp(row, 0, layerHeight_ - 1)) * layerWidth_];
    for (int column = x; column < x + side_; ++column) *out++ = line[std::clamp(column, 0, layerWidth_ - 1)];
  }
}

void Smudge::Write(int x, int y, const std::vector<Pixel>& dab) {
  const Box box{std::max(x, 0), std::max(y, 0), std::min(x + side_, layerWidth_), std::min(y + side_, layerHeight_)};
  if (box.left >= box.right || box.bottom >= box.top) return;
  for (int row = box.bottom; row < box.top; ++row)
    std::copy_n(&dab[static_cast<std::size_t>(row - y) * side_ + (box.left - x)], box.right - box.left,
                &pixels_[static_cast<std::size_t>(row) * layerWidth_ + box.left]);
  if (changed_.left == changed_.right) {
    changed_ = box;
  } else {
    changed_ = {std::min(changed_.left, box.left), std::min(changed_.bottom, box.bottom),
                std::max(changed_.right, box.right), std::max(changed_.top, box.top)};
  }
}

bool Smudge::FlushSegment(bool, Rect&) {
  const Box box = std::exchange(changed_, {});
  const int width = box.right - box.left, height = box.top - box.bottom;
  if (!layer_ || width <= 0) return true;
  std::vector<Pixel> part(static_cast<std::size_t>(width) * height);
  for (int row = 0; row < height; ++row)
    std::copy_n(&pixels_[static_cast<std::size_t>(box.bottom + row) * layerWidth_ + box.left], width,
                &part[static_cast<std::size_t>(row) * width]);
  layer_->WritePixels(box.left, box.bottom, width, height, reinterpret_cast<const std::uint8_t*>(part.data()));
  return true;
}

}  // namespace engine
