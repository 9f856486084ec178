#include "engine/stroke/stroke_tail.h"

#include "engine/brush/brush.h"
#include "engine/renderer.h"

namespace engine {

// A broad line of grain or of mixed paint has no edge in which half a pixel could be seen.
bool StrokeTail::HidesItsEdge() const {
  constexpr float kBroad = 8;  // canvas points
  const auto isRough = [](const Brush* leaf) { return leaf->HasTexture() || leaf->mix.rateIn > 0; };
  return renderer_.preset.GetSize() > kBroad && std::ranges::any_of(renderer_.preset.brush().GetLeafBrushes(), isRough);
}

void StrokeTail::Begin(bool masks) {
  auto& r = renderer_;
  End();
  masks_ = masks;
  // A stroke begins on empty layers, unless its brush fills them or earlier wet ones are there. Only for a taper they
  // are copied first.
  const bool fills = !r.preset.brush().RefreshAfterApply(), isWet = r.drawingLayer->IsWet();
  const bool changes = r.input.PixelOfHand() > 0 || (r.preset.IsFilteringEnabled() && r.preset.filter());
  exists_ = r.preset.TailLength() > 0 || (changes && !fills && !isWet && !HidesItsEdge());
  if (!exists_) return;
  const auto take = [](LayerCopy& copy, const Layer& layer, bool empty) {
    if (empty)
      copy.TakeEmpty(layer);
    else
      copy.Take(layer);
  };
  take(without_, *r.targetLayer, !fills);
  if (masks_) take(alphaWithout_, *r.alphaLayer, !isWet);
}

void StrokeTail::End() {
  exists_ = false;
  points_.clear();
  line_.Begin();
  touched_ = {};
  for (auto* copy : {&without_, &alphaWithout_}) copy->Free();
}

void StrokeTail::Collect() {
  auto& r = renderer_;
  const PenSample& sample = r.context.input;
  const auto add = [&](const Segment& segment) {
    Point point{segment.to, line_.Append(segment.to), segment.progress, sample, {}};
    if (r.preset.animator()) r.preset.animator()->SaveState(sample, segment, point.states);
    points_.push_back(std::move(point));
  };
  if (points_.empty()) {
    const Vec2 start = r.input.strokePoints.front();
    add({start, start, 0});
    Trace("DRAWING_RENDERER", "Added first deferred point");
  }
  for (const Segment& segment : r.input.Segments()) add(segment);
}

void StrokeTail::TakeBack(Rect& touched) {
  if (touched_.IsEmpty()) return;
  const auto box = PixelsOf(*renderer_.targetLayer, touched_, renderer_.WholeCanvas());
  without_.PutBack(*renderer_.targetLayer, box);
  if (masks_) alphaWithout_.PutBack(*renderer_.alphaLayer, box);
  touched.Unite(std::exchange(touched_, {}));
}

void StrokeTail::KeepFinished(const Rect& finished) {
  if (finished.IsEmpty()) return;
  const auto box = PixelsOf(*renderer_.targetLayer, finished, renderer_.WholeCanvas());
  without_.Take(*renderer_.targetLayer, box);
  if (masks_) alphaWithout_.Take(*renderer_.alphaLayer, box);
}

// From there on the stroke may still change.
std::size_t StrokeTail::FirstOpen() const {
  const Point& last = points_.back();
  const float way = std::max(renderer_.preset.TailLength(), line_.Reach());
  const auto isFinished = [&](const Point& point) { return last.way - point.way >= way; };
  return std::size_t(std::ranges::partition_point(points_.begin() + 1, points_.end(), isFinished) - points_.begin());
}

// So the stroke would end if the hand were lifted now.
bool StrokeTail::ReachHand() {
  const Vec2 hand = renderer_.input.hand;
  Point end = points_.back();
  if (end.place == hand) return false;
  const float way = line_.Append(hand);
  for (AnimatorState& state : end.states) state.distance += way - end.way;
  end.place = hand, end.way = way, end.progress = 1;
  points_.push_back(std::move(end));
  return true;
}

// In short steps where the stroke is tapered, which is round.
void StrokeTail::DrawTo(Point& point, Vec2& from, Rect& touched) {
  constexpr float kStep = 3, kFarthest = 150;  // canvas points
  auto& r = renderer_;
  r.context.input = point.sample;
  const Vec2 way = line_.PlaceOf(point.place, point.way) - from;
  const float length = Length(way), left = points_.back().way - point.way;
  const int steps = left < r.preset.TailLength() ? int(std::min(length, kFarthest) / kStep) + 1 : 1;
  const Vec2 start = from;
  for (int i = 1; i <= steps; ++i) {
    const float part = float(i) / float(steps);
    const Vec2 to = start + way * part;
    if (r.preset.animator()) r.preset.animator()->RestoreState(left + length * (1 - part), point.states);
    painting_.draw({std::exchange(from, to), to, point.progress}, touched);
  }
}

void StrokeTail::Draw(bool ended, Rect& touched) {
  auto& r = renderer_;
  BrushBase& brush = r.preset.brush();
  TakeBack(touched);
  if (points_.empty()) return;

  line_.SetPixel(r.input.PixelOfHand());
  const std::size_t open = ended ? points_.size() : FirstOpen();
  const bool isHeldBack = !ended && ReachHand();
  const PenSample newest = r.context.input;
  Point& front = points_.front();
  Vec2 from = front.place;
  // A stroke begins as thin as it ends.
  if (front.way == 0 && r.preset.animator()) r.preset.animator()->RestoreState(0, front.states);
  Rect finished;
  for (std::size_t i = 1; i < open; ++i) DrawTo(points_[i], from, finished);
  points_[open - 1].place = from;
  painting_.flush(finished);
  touched.Unite(finished);
  if (!ended) KeepFinished(finished);

  if (open < points_.size()) {
    brush.SaveState();
    const auto random = r.context.random;
    for (std::size_t i = open; i < points_.size(); ++i) DrawTo(points_[i], from, touched_);
    painting_.flush(touched_);
    r.context.random = random;
    brush.RestoreState();
    touched.Unite(touched_);
  }
  r.context.input = newest;
  if (isHeldBack) points_.pop_back(), line_.TakeBack();
  points_.erase(points_.begin(), points_.begin() + std::ptrdiff_t(open - 1));
  line_.ForgetBefore(points_.front().way);
}

}  // namespace engine
