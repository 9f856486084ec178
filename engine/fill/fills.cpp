// Masks and the lasso's cut. The bucket, the lasso's fill and the spreading fill have files of their own.
#include "engine/fill/fills.h"

#include <utility>

#include "engine/fill/polygon.h"
#include "engine/gl/shader_program.h"
#include "engine/renderer.h"

namespace engine {

std::vector<std::vector<Vec2>> PathsOf(const std::vector<float>& points, const std::vector<PathInfo>& infos) {
  const auto available = static_cast<std::int64_t>(points.size() / 2);
  std::vector<std::vector<Vec2>> paths;
  for (const PathInfo& info : infos) {
    Trace("Tesselator", "Path info start = %lld, point count = %lld\n", (long long)info.start, (long long)info.count);
    if (info.start < 0 || info.count < 0 || info.start > available || info.count > available - info.start) {
      Log("Tesselator", "Only %lld points came with it: left out\n", (long long)available);
      continue;
    }
    auto& path = paths.emplace_back();
    for (std::int64_t i = info.start; i < info.start + info.count; ++i)
      path.push_back({points[2 * i], points[2 * i + 1]});
  }
  return paths;
}

void FillPolygons(const DrawingRenderer& renderer, const std::vector<std::vector<Vec2>>& paths, bool topRowFirst) {
  const std::vector<Vec2> triangles = polygon::Triangles(paths);
  if (triangles.empty()) return;
  // Nine passes, each a little aside: inside they add up to everything, at an edge to a part of it.
  constexpr float kPass = 0.11503268f, kAside = 0.32f;
  const Rect canvas = renderer.WholeCanvas();
  draw.projection =
      topRowFirst ? Matrix::Ortho(0, canvas.width, 0, canvas.height) : Matrix::Points(canvas.width, canvas.height);
  draw.UseProgram(ShaderProgram::Get("colorShader"));
  draw.BlendFunc(GL_ONE, GL_ONE);
  draw.Color(kPass, kPass, kPass, kPass);
  draw.VertexPointer(triangles.data(), sizeof(Vec2));
  for (const float dx : {0.0f, -kAside, kAside})
    for (const float dy : {0.0f, -kAside, kAside}) {
      draw.modelView = {};
      draw.modelView.Translate(dx, dy);
      draw.DrawArrays(GL_TRIANGLES, 0, static_cast<int>(triangles.size()));
    }
  draw.modelView = {};
}

void Fills::SetGrains(Layer& layer, const std::vector<FillGrain>& grains, float rotation, float scale) {
  std::mt19937& random = renderer_.context.random;
  for (std::size_t slot = 0; slot < std::min<std::size_t>(grains.size(), 3); ++slot) {
    const FillGrain& given = grains[slot];
    if (given.names.empty()) break;
    layer.SetGrainTexture(slot, PickName(given.names, random));
    Grain& grain = layer.grain(slot);
    grain.factor = given.factor;
    grain.mode = given.mode;
    grain.rotation = rotation;
    renderer_.drawingLayer->grain(slot).mode = 0;
    if (scale > 0) grain.tile.width *= scale, grain.tile.height *= scale;
    grain.tile.MoveAnywhere(random);
  }
}

int InkMode(const Color& color) { return std::min({color.r, color.g, color.b}) > 0.9f ? Screen : Multiply; }

std::string PickName(const std::string& names, std::mt19937& random) {
  std::vector<std::string> list;
  std::size_t start = 0;
  for (std::size_t end; start <= names.size(); start = end + 1) {
    end = std::min(names.find(':', start), names.size());
    if (end > start) list.push_back(names.substr(start, end - start));
  }
  return list.empty() ? std::string() : list[random() % list.size()];
}

void Fills::Reset() {
  CancelLasso();
  spread_ = {};
  page_.reset();
  pageName_.clear();
  guide_.reset();
}

// --- Masks -------------------------------------------------------------------------------------------------------

void Fills::SetMaskPixels(const Bytes& rgba) {
  const int width = renderer_.canvasWidth, height = renderer_.canvasHeight;
  if (rgba && !IsPicture(rgba, width, height)) return;
  guide_ = rgba ? std::make_shared<Image>(Image{width, height, 4, *rgba}) : nullptr;
  UseMask(guide_ ? std::make_shared<Layer>(*guide_) : page_);
}

void Fills::SetMaskFileName(const std::string& name) {
  const float aspect = float(renderer_.canvasHeight) / float(renderer_.canvasWidth);
  if (name != std::exchange(pageName_, name)) page_ = name.empty() ? nullptr : Layer::NewFromTextureFile(name, aspect);
  guide_.reset();
  UseMask(page_);
}

void Fills::UseMask(const std::shared_ptr<const Layer>& mask) const {
  renderer_.drawingLayer->SetMaskLayer(mask);
  renderer_.alphaLayer->SetMaskLayer(mask);
}

void Fills::EraseLayerWithMask(int index, const Bytes& rgba) {
  renderer_.layers.Settle();
  const int width = renderer_.canvasWidth, height = renderer_.canvasHeight;
  Layer* layer = renderer_.layers.GetLayer(index);
  if (layer && rgba && IsPicture(rgba, width, height)) {
    renderer_.dirty = renderer_.WholeCanvas();
    renderer_.layers.StackLayer(index);
    layer->EraseThroughMask(Texture(GL_RGBA, width, height, rgba->data()), index == 0 ? GL_ONE : GL_ZERO, true);
    renderer_.DamageEverything(layer);
  }
  renderer_.ResetColorMap();
}

void Fills::EraseLayerWithPaths(int index, const std::vector<float>& points, const std::vector<PathInfo>& infos) {
  renderer_.layers.Settle();
  Trace("EraseLayerWithPaths", "Path count = %d", int(infos.size()));
  const auto paths = PathsOf(points, infos);
  Layer* layer = renderer_.layers.GetLayer(index);
  if (layer && !paths.empty()) {
    Layer cut(renderer_.canvasWidth, renderer_.canvasHeight);
    cut.Clear();
    cut.BindFramebuffer();
    FillPolygons(renderer_, paths, true);
    const auto lifted = layer->NewMaskedCopy(cut.surface());
    Image image{lifted->width(), lifted->height(), 4, lifted->ReadPixels()};
    if (renderer_.sticker.CreateFromCut(index, std::move(image), paths)) {
      layer->EraseThroughMask(cut.surface(), index == 0 ? GL_ONE : GL_ZERO, true);
      renderer_.DamageEverything(layer);
    }
  }
  renderer_.ResetColorMap();
}

}  // namespace engine
