// A stroke that outlines an area: it is shown as marching ants, closed at its end, turned into polygons by the host and
// filled into the drawing layer.
#include "engine/fill/fills.h"
#include "engine/fill/lasso.h"
#include "engine/renderer.h"
#include "engine/sticker/marching_ants.h"

namespace engine {
namespace {
Rect Around(Vec2 point) { return {point.x - 1, point.y - 1, 2, 2}; }
}  // namespace

Rect Fills::AddLassoPoint(Vec2 canvasPoint) {
  lassoPath_.push_back(canvasPoint);
  const auto& ruler = renderer_.context.mapPoint;
  const std::vector<Vec2> shown = ruler ? ruler(canvasPoint) : std::vector{canvasPoint};
  lassoOutlines_.resize(std::max(lassoOutlines_.size(), shown.size()));
  Rect touched;
  for (std::size_t i = 0; i < shown.size(); ++i) {
    auto& outline = lassoOutlines_[i];
    if (!outline.empty()) touched.Unite(Around(outline.back()));
    touched.Unite(Around(shown[i]));
    outline.push_back(shown[i]);
  }
  return touched;
}

void Fills::DrawLassoOutline() const {
  for (const auto& outline : lassoOutlines_) {
    std::vector<Vec2> onView;
    for (const Vec2 point : outline) onView.push_back(renderer_.CanvasToView(point));
    DrawMarchingAnts(renderer_, onView, 0);
  }
}

void Fills::CancelLasso() {
  lassoPath_.clear();
  lassoOutlines_.clear();
}

void Fills::FinishLasso() {
  for (const Vec2 point : renderer_.input.strokePoints) AddLassoPoint(point);
  lassoPath_ = SmoothedLine::Of(lassoPath_, renderer_.input.Tremor());
  const auto closed = !renderer_.preset.IsFilteringEnabled() ? lasso::KeepCorners(lassoPath_)
                      : trimLasso_                           ? lasso::TrimAndClose(lassoPath_)
                                                             : lasso::CloseSmooth(lassoPath_);
  CancelLasso();
  renderer_.DamageLook();  // the outline disappears

  // The host answers during the call or not at all; a frame never waits for it.
  const std::span<const float> numbers(closed.empty() ? nullptr : &closed.front().x, closed.size() * 2);
  asking_ = true;
  Notify(listener_, "onTesselationNeeded", "([F)V", {BytesOf(numbers)});
  asking_ = false;
}

void Fills::SetTesselationResult(const TesselationResult& result) {
  if (!std::exchange(asking_, false)) return;
  if (result.clearFirst) renderer_.drawingLayer->ClearAll();
  const auto count = std::clamp<std::ptrdiff_t>(result.pathCount, 0, std::ptrdiff_t(result.pathInfos.size()));
  const auto paths = PathsOf(result.points, {result.pathInfos.begin(), result.pathInfos.begin() + count});
  if (!paths.empty()) FillPaths(paths, result);
}

void Fills::FillPaths(const std::vector<std::vector<Vec2>>& paths, const TesselationResult& how) {
  Layer& drawing = *renderer_.drawingLayer;
  Layer fill(renderer_.canvasWidth, renderer_.canvasHeight);
  fill.Clear();
  fill.BindFramebuffer();
  FillPolygons(renderer_, paths, false);
  Rect changed;
  for (const auto& path : paths)
    for (const Vec2 point : path) changed.Unite(Around(point));

  fill.SetAuxiliaryLayer(&drawing);
  if (!how.outlinePreset.empty()) changed.Unite(DrawOutline(fill, paths, how.outlinePreset));
  renderer_.dirty.Unite(changed);

  const Color color = renderer_.preset.GetColor();
  if (drawing.GetCompositingMode() == Multiply || drawing.GetCompositingMode() == Auto)
    drawing.SetCompositingMode(drawing.IsWet() ? Multiply : InkMode(color));
  SetGrains(fill, how.grains, how.grainAngle, how.grainScale);

  // The fill is white; the drawing layer gives it its colour when it is shown.
  fill.SetCompositingMode(Lighten);
  fill.SetOpacity(how.opacity);
  {
    Scissored only(renderer_.LayerBox(changed));
    drawing.BindFramebuffer();
    fill.Draw();
  }
  drawing.SetEmpty(false);
  drawing.SetCompositeAlphaLocked(how.alphaLocked);
  drawing.SetColorMultiplier(color.r, color.g, color.b);
  if (fill.GetAuxiliaryAlphaLayer()) renderer_.alphaLayer->Clear();
}

// Another preset's brush goes along the first path, so that a fill has the edge of chalk or watercolour.
Rect Fills::DrawOutline(Layer& fill, const std::vector<std::vector<Vec2>>& paths, const std::string& presetFile) {
  const Bytes file = Asset_Open(presetFile);
  if (!file || paths.front().size() < 2) return {};
  const auto preset = ParsePreset({reinterpret_cast<const char*>(file->data()), file->size()}, renderer_.context);
  BrushBase* brush = preset ? preset->brush.get() : nullptr;
  if (!brush) return {};

  const std::vector<Vec2>& path = paths.front();
  auto along = [&](auto drawSegment) {
    for (std::size_t i = 1; i < path.size(); ++i)
      drawSegment(Segment{path[i - 1], path[i], float(i) / (path.size() - 1)});
  };
  Rect touched, flushed;
  auto project = [&] {
    const Rect canvas = renderer_.WholeCanvas();
    draw.projection = Matrix::Points(canvas.width, canvas.height);
    draw.modelView = {};
  };
  brush->BeginStroke(path.front());
  if (const int mode = brush->GetAlphaMode(false); mode >= 2) {
    Layer& alpha = *renderer_.alphaLayer;
    alpha.Clear();
    fill.SetAlphaMode(mode, &alpha);
    fill.SetAlphaModeLevel(brush->GetAlphaModeLevel());
    fill.SetAlphaModeWetOpacity(brush->GetAlphaModeWetOpacity());
    alpha.BindFramebuffer();
    FillPolygons(renderer_, paths, false);  // the alpha layer masks the inside, too
    project();
    along([&](const Segment& segment) { touched.Unite(brush->StrokeSegmentAlpha(segment)); });
    brush->FlushSegmentAlpha(true, flushed);
    touched.Unite(flushed);
  }
  fill.BindFramebuffer();
  project();
  along([&](const Segment& segment) { touched.Unite(brush->StrokeSegment(segment)); });
  brush->FlushSegment(true, flushed);
  touched.Unite(flushed);
  brush->EndStroke();
  return touched;
}

}  // namespace engine
