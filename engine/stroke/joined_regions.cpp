#include "engine/stroke/joined_regions.h"

#include <utility>
#include <vector>

#include "engine/brush/placement.h"
#include "engine/gl/shader_program.h"
#include "engine/renderer.h"

namespace engine {
namespace {

// What of the canvas lies nearer to one start than to all others: that of its image, whatever the symmetry.
std::vector<Vec2> PartOf(Vec2 start, const std::vector<Placement>& images, const Rect& canvas) {
  const float right = canvas.x + canvas.width, bottom = canvas.y + canvas.height;
  std::vector<Vec2> part{{canvas.x, canvas.y}, {right, canvas.y}, {right, bottom}, {canvas.x, bottom}};
  for (const Placement& image : images) {
    const Vec2 away = image.center - start, middle = (image.center + start) * 0.5f;
    if (Length(away) < 0.01f) continue;
    const auto beyond = [&](Vec2 p) { return (p.x - middle.x) * away.x + (p.y - middle.y) * away.y; };
    std::vector<Vec2> rest;
    for (std::size_t i = 0; i < part.size(); ++i) {
      const Vec2 from = part[i], to = part[(i + 1) % part.size()];
      const float a = beyond(from), b = beyond(to);
      if (a <= 0) rest.push_back(from);
      if ((a < 0 && b > 0) || (a > 0 && b < 0)) rest.push_back(from + (to - from) * (a / (a - b)));
    }
    part = std::move(rest);
  }
  return part;
}

// Copies a polygon of canvas points from one layer to another.
void CopyPart(const Layer& from, const Layer& to, const std::vector<Vec2>& part, const Rect& canvas) {
  std::vector<Vec2> texture;
  for (const Vec2 point : part) texture.push_back({point.x / canvas.width, 1 - point.y / canvas.height});
  to.BindFramebuffer();
  draw.UseProgram(ShaderProgram::Get("basicShader"));
  draw.SetPixels(canvas);
  draw.BlendFunc(GL_ONE, GL_ZERO);
  draw.Color(1, 1, 1, 1);
  draw.BindTexture(from.surface().name());
  draw.SetFilter(GL_NEAREST);
  draw.VertexPointer(part.data(), sizeof(Vec2));
  draw.TexCoordPointer(texture.data(), sizeof(Vec2));
  draw.DrawArrays(GL_TRIANGLE_FAN, 0, int(part.size()));
}

}  // namespace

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
  Layer region(page->width(), page->height());
  for (Layer* layer : {joined.get(), &white, &nothing}) layer->Clear();
  white.SetMaskLayer(page);
  LayerLook look = white.LookOver(&nothing);
  for (const Placement& placement : placements) {
    if (!IsInRegion(*page, placement.center)) continue;
    white.SampleMaskColor(
        {placement.center.x * renderer_.contentScale.x, placement.center.y * renderer_.contentScale.y});
    white.DrawInto(region, look);
    // Each image has its own part, or one would paint in the region of another.
    CopyPart(region, *joined, PartOf(placement.center, placements, renderer_.WholeCanvas()), renderer_.WholeCanvas());
  }
  return joined;
}

void JoinedRegions::Use(const std::shared_ptr<const Layer>& mask) const {
  renderer_.drawingLayer->SetMaskLayer(mask);
  renderer_.alphaLayer->SetMaskLayer(mask);
}

}  // namespace engine
