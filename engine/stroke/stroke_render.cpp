#include "engine/stroke/stroke_render.h"

#include <optional>

#include "engine/brush/brush.h"
#include "engine/renderer.h"

namespace engine {

constexpr int kRow = 128;      // pixels
constexpr float kSlip = 2.5f;  // view points

// --- Where it goes -----------------------------------------------------------------------------------------------

void StrokeRenderer::BeginStroke(bool tap) {
  auto& r = renderer_;
  TakeBack();
  Layer* layer = r.layers.GetCurrentLayer();
  if (!layer) return;
  layer->MakeSurface();
  r.pixels.DropRenderLayer();

  // Paint that this stroke can't join dries first: of another tool, or on another layer.
  auto& preset = r.preset;
  const bool erasesWetPaint = preset.ErasesWetPaint();
  if (r.wetPaint.IsStrokeWet() && !r.wetPaint.CanJoin() && !erasesWetPaint) r.wetPaint.DryPendingStroke();
  preset.DescribeSheet();
  r.context.strokeIsWet = r.wetPaint.IsStrokeWet();
  preset.PushColorToBrush();
  r.context.drawingLayerIsWet = preset.Look().wet;  // first: the look of a tap depends on it
  preset.ConfigureDrawingLayer(tap);

  begun_ = true;
  r.dirty = waiting_ = {};
  rows_.clear();

  BrushBase& brush = renderer_.preset.brush();
  const Vec2 start = r.ViewToCanvas(r.input.strokeStart);
  EnterSheet(start, start);
  random_ = r.context.random;
  seeds_ = brush.GetStrokeState();
  r.drawingLayer->grain(0).tile.MoveAnywhere(r.context.random);

  masks_ = brush.GetAlphaMode(tap) >= 2;
  paintsDirectly_ = erasesWetPaint || brush.PaintsInPlace();
  r.targetLayer = erasesWetPaint ? r.wetLayer.get() : paintsDirectly_ ? layer : r.drawingLayer.get();
  if (brush.PaintsInPlace())
    before_.TakeLater(*r.targetLayer);
  else if (paintsDirectly_)
    before_.Take(*r.targetLayer);
  brush.CompositeStrokeLayer(*r.targetLayer);
  if (r.drawingLayer->IsWet()) r.wetPaint.KeepAlphaLayer();

  if (preset.animator()) preset.animator()->Reset(r.context.input);
  brush.BeginStroke(start);

  if (tap || paintsDirectly_ || preset.IsLasso())
    tail_.End();
  else
    tail_.Begin(masks_);
  r.input.ResetFilter(tail_.LeadsLine());
}

bool StrokeRenderer::MakeNextSurface() {
  auto& r = renderer_;
  const Layer* layer = r.layers.GetCurrentLayer();
  if (!layer) return false;
  if (layer->MakeSurface()) return true;
  r.preset.DescribeSheet();  // on the background an eraser masks, too
  const bool masks = r.preset.brush().GetAlphaMode(false) >= 2;
  return masks && r.alphaLayer->MakeSurface();
}

void StrokeRenderer::CancelStroke() {
  if (!begun_) return;
  begun_ = false;
  cancelled_ = true;
  renderer_.QueueEventFirst("CancelStroke", [this] { TakeBack(); });
}

void StrokeRenderer::TakeBack() {
  if (!cancelled_) return;
  cancelled_ = false;
  auto& r = renderer_;
  const Rect canvas = r.WholeCanvas();
  if (paintsDirectly_) {
    if (!r.dirty.IsEmpty()) before_.PutBack(*r.targetLayer, PixelsOf(*r.targetLayer, r.dirty, canvas));
  } else {
    ClearPaint(r, *r.drawingLayer, r.preset.brush().RefreshAfterApply() ? r.dirty : Rect{});
    if (masks_) r.wetPaint.RestoreAlphaLayer(r.dirty);
  }
  r.context.colorMap.Restore();
  r.context.random = random_;
  r.preset.brush().SetStrokeState(seeds_);
  r.Damage(r.dirty, r.targetLayer);
  r.dirty = {};
  regions_.End();
}

// --- Drawing it --------------------------------------------------------------------------------------------------

void StrokeRenderer::BindTarget(const Layer& layer) const {
  layer.BindFramebuffer();
  const Rect canvas = renderer_.WholeCanvas();
  draw.projection = Matrix::Points(canvas.width, canvas.height);
}

void StrokeRenderer::DrawSegment(const Segment& segment, Rect& touched) {
  BrushBase& brush = renderer_.preset.brush();
  if (masks_) {
    BindTarget(*renderer_.alphaLayer);
    touched.Unite(brush.StrokeSegmentAlpha(segment));
  }
  BindTarget(*renderer_.targetLayer);
  touched.Unite(brush.StrokeSegment(segment));
}

// Stamps wait until the frame has seen all its points, and a first one alone until there is a second: its place, which
// was told before, is then shown again.
void StrokeRenderer::Flush(bool force, Rect& touched) {
  BrushBase& brush = renderer_.preset.brush();
  const Rect now = touched, before = std::exchange(waiting_, {});
  touched.Unite(before);
  if (brush.PaintsInPlace() && !touched.IsEmpty())  // it changes the layer only now
    before_.KeepBeforeChange(PixelsOf(*renderer_.targetLayer, touched, renderer_.WholeCanvas()));
  bool drawn = true;
  if (masks_) {
    BindTarget(*renderer_.alphaLayer);
    drawn = brush.FlushSegmentAlpha(force, touched);
  }
  BindTarget(*renderer_.targetLayer);
  drawn = brush.FlushSegment(force, touched) && drawn;
  if (!drawn) waiting_ = now.IsEmpty() ? before : now;
}

namespace {

// Where the way from one point to another comes into a rectangle; none when it passes by.
std::optional<Vec2> EntryInto(const Rect& rect, Vec2 from, Vec2 to) {
  float enters = 0, leaves = 1;  // parts of the way
  const auto cut = [&](float start, float way, float low, float high) {
    if (way == 0) return start >= low && start <= high;
    const float a = (low - start) / way, b = (high - start) / way;
    enters = std::max(enters, std::min(a, b));
    leaves = std::min(leaves, std::max(a, b));
    return enters <= leaves;
  };
  const Vec2 way = to - from;
  const bool meets =
      cut(from.x, way.x, rect.x, rect.x + rect.width) && cut(from.y, way.y, rect.y, rect.y + rect.height);
  return meets ? std::optional(from + way * enters) : std::nullopt;
}

}  // namespace

void StrokeRenderer::DrawSegments(Rect& touched) {
  auto& r = renderer_;
  for (const Segment& segment : r.input.Segments()) {
    if (r.preset.animator()) r.preset.animator()->ApplySegment(r.context.input, segment);
    DrawSegment(segment, touched);
  }
}

// On a colouring page a stroke stays in the region where it begins, or where it comes over the sheet's edge.
void StrokeRenderer::EnterSheet(Vec2 from, Vec2 to) {
  auto& r = renderer_;
  const auto entry = EntryInto(r.WholeCanvas(), from, to);
  onSheet_ = entry.has_value();
  Vec2 pixel{from.x * r.contentScale.x, from.y * r.contentScale.y};
  if (entry)
    pixel = {std::min(entry->x * r.contentScale.x, float(r.canvasWidth - 1)),
             std::min(entry->y * r.contentScale.y, float(r.canvasHeight - 1))};
  regions_.Begin(pixel);
  r.Damage(r.dirty);  // what a broad brush has painted from beside the edge
}

Rect StrokeRenderer::RenderStroke(bool ended) {
  auto& r = renderer_;
  Rect touched;
  if (!begun_) return touched;
  auto& points = r.input.strokePoints;
  bool moved = false;
  while (r.input.ProcessPoint()) {
    moved = true;
    if (points.size() < 2) continue;
    for (std::size_t i = 1; i < points.size() && !onSheet_; ++i) EnterSheet(points[i - 1], points[i]);
    if (tail_.Exists())
      tail_.Collect();
    else
      DrawSegments(touched);
    if (r.preset.IsLasso())
      for (std::size_t i = 0; i + 1 < points.size(); ++i) touched.Unite(r.fills.AddLassoPoint(points[i]));
    points.erase(points.begin(), points.end() - 1);
  }
  if (!tail_.Exists()) {
    Flush(false, touched);
  } else if (moved || ended || tail_.IsSoakingIn()) {
    if (!onSheet_ && !points.empty()) EnterSheet(points.back(), r.input.hand);  // the tail leads there
    tail_.Draw(ended, touched);
  }
  Painted(touched);
  return touched;
}

void StrokeRenderer::Painted(const Rect& touched) {
  renderer_.dirty.Unite(touched);
  const auto box = touched.IsEmpty() ? DrawState::Box{0, 0, 0, 0} : renderer_.LayerBox(touched);
  if (box.width > 0 && box.height > 0) {
    const std::size_t end = std::size_t((box.y + box.height - 1) / kRow) + 1;
    if (rows_.size() < end) rows_.resize(end, {renderer_.canvasWidth, 0});
    for (std::size_t i = std::size_t(box.y / kRow); i < end; ++i)
      rows_[i] = {std::min(rows_[i].first, box.x), std::max(rows_[i].second, box.x + box.width)};
  }
  if (!touched.IsEmpty() && !paintsDirectly_ && !renderer_.preset.IsLasso()) renderer_.drawingLayer->SetEmpty(false);
}

std::vector<DrawState::Box> StrokeRenderer::PaintedParts() const {
  std::vector<DrawState::Box> parts;
  for (std::size_t i = 0; i < rows_.size(); ++i)
    if (const auto [left, right] = rows_[i]; left < right) parts.push_back({left, int(i) * kRow, right - left, kRow});
  return parts;
}

Rect StrokeRenderer::RenderTap() {
  auto& r = renderer_;
  Rect touched;
  if (!begun_) return touched;
  BrushBase& brush = renderer_.preset.brush();
  if (r.preset.animator()) r.preset.animator()->ApplyTap();
  if (masks_) {
    BindTarget(*r.alphaLayer);
    touched.Unite(brush.TapAlpha(r.input.tapPoint));
  }
  BindTarget(*r.targetLayer);
  touched.Unite(brush.Tap(r.input.tapPoint));
  Painted(touched);
  return touched;
}

// Of a layer that is painted directly. Mostly the first rows tell.
bool StrokeRenderer::HasChangedTarget(DrawState::Box box) const {
  const Layer& target = *renderer_.targetLayer;
  std::vector<std::uint8_t> before, now;
  for (const int end = box.y + box.height; box.y < end; box.y += kRow) {
    box.height = std::min(kRow, end - box.y);
    before.resize(target.StoredSize(box));
    now.resize(before.size());
    before_.ReadStored(box, before.data());
    target.ReadStored(box, now.data());
    if (now != before) return true;
  }
  return false;
}

// A pen that is set down and lifted slips a little. Tapers and bristles would leave next to nothing on so short a way.
bool StrokeRenderer::IsDot() const {
  const auto& r = renderer_;
  if (paintsDirectly_ || r.preset.IsLasso()) return false;
  const auto leaves = r.preset.brush().GetLeafBrushes();
  if (leaves.empty() || std::ranges::any_of(leaves, &Brush::PaintsAtRest)) return false;
  const float onCanvas = r.input.reach * float(r.canvasWidth) / r.frame.width;
  return r.input.reach <= kSlip && onCanvas <= r.preset.GetSize();
}

void StrokeRenderer::ReplaceByTap() {
  auto& r = renderer_;
  cancelled_ = true;  // so its paint is taken back
  r.input.tapPoint = r.ViewToCanvas(r.input.strokeStart);
  BeginStroke(true);
  r.Damage(RenderTap(), r.targetLayer);
}

void StrokeRenderer::EndStroke() {
  auto& r = renderer_;
  if (!begun_) return;
  const bool dot = !r.input.TapPending() && IsDot(), tap = dot || r.input.TapPending();
  if (dot) ReplaceByTap();
  begun_ = false;
  const struct Finally {
    JoinedRegions& regions;
    ~Finally() { regions.End(); }
  } finally{regions_};
  BrushBase& brush = renderer_.preset.brush();
  if (r.preset.IsLasso()) {
    r.fills.FinishLasso();
  } else if (!tap) {
    // Only now a stroke of a single stamp is drawn, and one without any becomes a dot.
    brush.EndStroke();
    Rect touched;
    Flush(true, touched);
    Painted(touched);
    r.Damage(touched, r.targetLayer);  // the rest looks the same when it has been laid down
    if (r.preset.filter()) r.preset.filter()->EndStroke();
    if (r.preset.animator()) r.preset.animator()->EndStroke();
  }
  tail_.End();

  // Where nothing was painted there is nothing to undo, nor beside the canvas.
  const DrawState::Box painted = PixelsOf(*r.targetLayer, r.dirty, r.WholeCanvas());
  if (painted.width <= 0 || painted.height <= 0) {
    cancelled_ = true;
    return TakeBack();
  }
  if (paintsDirectly_) {
    if (r.dirty.IsEmpty() || !HasChangedTarget(painted)) return;
    r.layers.StackLayer(r.targetLayer == r.wetLayer.get() ? -2 : r.layers.GetCurrentLayerIndex(), true, &before_);
    r.targetLayer->SetEmpty(false);
    return;
  }
  if (r.drawingLayer->IsEmpty()) return;
  // A fill is larger than the stroke around it; some brushes fill the layer that their stroke then shows.
  const auto parts = r.preset.IsLasso() || !brush.RefreshAfterApply() ? WetPaint::Parts() : PaintedParts();
  if (r.drawingLayer->IsWet()) return r.wetPaint.KeepStroke(parts);
  r.wetPaint.ApplyStroke(parts);
  if (masks_) ClearPaint(r, *r.alphaLayer, r.dirty);
}

// --- Showing it --------------------------------------------------------------------------------------------------

int StrokeRenderer::PaintedLayer() const {
  return !begun_ && renderer_.wetPaint.IsStrokeWet() ? renderer_.wetPaint.state().layer
                                                     : renderer_.layers.GetCurrentLayerIndex();
}

bool StrokeRenderer::HasFloating() const {
  const auto& r = renderer_;
  return r.wetPaint.IsStrokeWet() || !r.drawingLayer->IsEmpty() || r.sticker.Exists();
}

bool StrokeRenderer::LiesOnTop(const Layer& current) const {
  return current.GetCompositingMode() == Normal && current.GetOpacity() == 1 && !renderer_.sticker.Exists();
}

void StrokeRenderer::CompositeCurrentLayer(Layer& current, Layer& destination, const Layer* below) {
  auto& r = renderer_;
  if (LiesOnTop(current))
    return r.wetPaint.DrawFloating(current, destination, below ? GL_ONE_MINUS_SRC_ALPHA : GL_ZERO);

  Layer* shown = &current;
  if (r.wetPaint.IsStrokeWet() || !r.drawingLayer->IsEmpty()) {
    r.wetPaint.DrawFloating(current, *r.scratchLayer);
    shown = r.scratchLayer.get();
  }
  if (r.sticker.Exists()) {
    if (shown == &current) current.DrawInto(*r.scratchLayer, {});
    shown = r.scratchLayer.get();
    r.sticker.Draw(*shown);
  }
  shown->DrawInto(destination, current.LookOver(below));
}

void StrokeRenderer::Reset() {
  begun_ = cancelled_ = false;
  tail_.End();
  before_.Free();
}

}  // namespace engine
