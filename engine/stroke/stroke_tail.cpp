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
  exists_ = r.preset.TailLength() > 0 || (r.input.PixelOfHand() > 0 && !fills && !isWet && !HidesItsEdge());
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
  if (points_.empty()) {
    const Vec2 start = r.input.strokePoints.front();
    points_.push_back({start, line_.Append(start)});
    Trace("DRAWING_RENDERER", "Added first deferred point");
  }
  for (const Segment& segment : r.input.Segments()) {
    Point point{segment.to, line_.Append(segment.to), r.context.input, {}};
    if (r.preset.animator()) r.preset.animator()->SaveState(r.context.input, segment, point.states);
    points_.push_back(std::move(point));
  }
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

void StrokeTail::Draw(bool ended, Rect& touched) {
  auto& r = renderer_;
  BrushBase& brush = r.preset.brush();
  TakeBack(touched);
  if (points_.size() < 2) return;

  line_.SetPixel(r.input.PixelOfHand());
  const float start = points_.front().way, total = points_.back().way - start;
  const float open = std::max(r.preset.TailLength(), line_.Reach());
  Vec2 from = points_.front().place;
  Rect finished;
  Rect* area = &finished;
  std::size_t finishedPoints = 0;
  const PenSample newest = r.context.input;
  for (std::size_t i = 1; i < points_.size(); ++i) {
    Point& point = points_[i];
    const float walked = point.way - start;
    if (area == &finished && !ended && total - walked < open) {
      painting_.flush(finished);
      KeepFinished(finished);
      brush.SaveState();
      area = &touched_;
    }
    const Segment segment{from, line_.PlaceOf(point.place, point.way), total > 0 ? walked / total : 1};
    from = segment.to;
    if (area == &finished) ++finishedPoints, point.place = segment.to;
    r.context.input = point.sample;
    if (r.preset.animator()) r.preset.animator()->RestoreState(segment, point.states);
    painting_.draw(segment, *area);
  }
  painting_.flush(*area);
  r.context.input = newest;
  if (area == &touched_) brush.RestoreState();
  points_.erase(points_.begin(), points_.begin() + std::ptrdiff_t(finishedPoints));
  line_.ForgetBefore(points_.front().way);
  touched.Unite(finished);
  touched.Unite(touched_);
}

}  // namespace engine
