#include "engine/stroke/joined_regions.h"

#include <utility>

#include "engine/brush/placement.h"
#include "engine/renderer.h"

namespace engine {

void JoinedRegions::Begin(Vec2 pixel) {
  End();
  auto& r = renderer_;
  const auto page = r.drawingLayer->GetMaskLayer();
  if (page && (joined_ = Join(page, {pixel.x / r.contentScale.x, pixel.y / r.contentScale.y}))) {
    page_ = page;
    Use(joined_);
  }
  r.drawingLayer->SampleMaskColor(pixel);
  r.alphaLayer->SampleMaskColor(pixel);
}

void JoinedRegions::End() {
  const auto joined = std::exchange(joined_, {}), page = std::exchange(page_, {});
  if (joined && renderer_.drawingLayer->GetMaskLayer() == joined) Use(page);  // else there is another page by now
}

bool JoinedRegions::IsInRegion(const Layer& page, Vec2 point) const {
  const Rect canvas = renderer_.WholeCanvas();
  const float x = point.x / canvas.width, y = point.y / canvas.height;
  if (!(x >= 0 && y >= 0 && x < 1 && y < 1)) return false;
  const int column = int(x * float(page.width())), row = int(y * float(page.height()));
  return page.ReadPixels(column, page.height() - 1 - row, 1, 1)[3] > 0;
}

// The shaders hold the rule for a region, so they are asked: white is laid over nothing.
std::shared_ptr<const Layer> JoinedRegions::Join(const std::shared_ptr<const Layer>& page, Vec2 start) const {
  const auto placements = PlacementsOf(renderer_.context, start);
  // A stroke that begins outside of all regions may paint in any, and so may its images.
  if (placements.size() < 2 || !IsInRegion(*page, start)) return nullptr;
  auto joined = std::make_shared<Layer>(page->width(), page->height());
  Layer white(renderer_.canvasWidth, renderer_.canvasHeight, {1, 1, 1, 1}), nothing(1, 1);
  for (Layer* layer : {joined.get(), &white, &nothing}) layer->Clear();
  white.SetMaskLayer(page);
  LayerLook look = white.LookOver(&nothing);
  look.blendDestination = GL_ONE_MINUS_SRC_ALPHA;
  for (const Placement& placement : placements) {
    if (!IsInRegion(*page, placement.center)) continue;
    white.SampleMaskColor(
        {placement.center.x * renderer_.contentScale.x, placement.center.y * renderer_.contentScale.y});
    white.DrawInto(*joined, look);
  }
  return joined;
}

void JoinedRegions::Use(const std::shared_ptr<const Layer>& mask) const {
  renderer_.drawingLayer->SetMaskLayer(mask);
  renderer_.alphaLayer->SetMaskLayer(mask);
}

}  // namespace engine
