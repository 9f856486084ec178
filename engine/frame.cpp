// The frame: see the top of renderer.h.

#include <algorithm>
#include <cmath>

#include "engine/layer_copy.h"
#include "engine/renderer.h"
#include "engine/shader_program.h"

namespace engine {

namespace {

const char* NameOf(UndoStack::Event event) {
  switch (event) {
    case UndoStack::Event::Stack:
      return "onUndoStackStackEvent";
    case UndoStack::Event::Undo:
      return "onUndoStackUndoEvent";
    case UndoStack::Event::Redo:
      return "onUndoStackRedoEvent";
    case UndoStack::Event::Unstack:
      break;
  }
  return "onUndoStackUnstackEvent";
}

// Draws a layer with another look than its own.
void DrawAs(Layer& layer, const Layer& destination, const Layer* below, GLenum blendDestination) {
  const GLenum source = layer.GetBlendSrcFactor(), rest = layer.GetBlendDstFactor();
  layer.SetBlendFactors(GL_ONE, blendDestination);
  layer.SetAuxiliaryLayer(below);
  destination.BindFramebuffer();
  const bool scaled = layer.width() != destination.width() || layer.height() != destination.height();
  layer.Draw(scaled, destination.rect(), destination.rect());
  layer.SetAuxiliaryLayer(nullptr);
  layer.SetBlendFactors(source, rest);
}

}  // namespace

DrawingRenderer& Renderer() {
  // Never destroyed: at the program's end nobody could say whether the context still lives.
  static DrawingRenderer* renderer = new DrawingRenderer;
  return *renderer;
}

DrawingRenderer::DrawingRenderer()
    : snapshots({.folder = Host().temporary}), undo([this](UndoStack::Event event, const std::string& name) {
        Notify(undoListener, NameOf(event), "([B)V", {BytesOf(name)});
      }) {}

DrawingRenderer::~DrawingRenderer() = default;

// --- Surface -----------------------------------------------------------------------------------------------------

void DrawingRenderer::Reset() {
  if (depth_ > 0) {
    resetAfterFrame_ = true;
    return;
  }
  resetAfterFrame_ = false;
  events_.clear();
  input.Clear();
  stroke.Reset();
  wetPaint.Reset();
  sticker.Remove();
  sticker.gesture = false;
  fills.Reset();
  undo.Clear();
  targetLayer = nullptr;
  picture_ = nullptr;
  layers.FreeAll();
  preset.Reset();
  pixels.Reset();
  for (auto* layer : {&drawingLayer, &wetLayer, &alphaLayer, &scratchLayer, &pingPong[0], &pingPong[1]}) layer->reset();
  for (auto& copy : backdropCopy) copy.reset();
  ShaderProgram::ReleaseAll();
  dirty = damage_ = {};
  flushRequested_ = false;
  gl::alive = false;
}

void DrawingRenderer::OnSurfaceCreated(int width, int height, float scaleX, float scaleY) {
  if (HasSurface() || width <= 0 || height <= 0) return;
  GLint bound = 0;
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &bound);
  hostFramebuffer_ = GLuint(bound);
  gl::alive = true;
  draw.Forget();

  canvasWidth = viewWidth = width, canvasHeight = viewHeight = height;
  frame = {0, 0, float(width), float(height)};
  contentScale = context.contentScale = {scaleX, scaleY};
  ResetColorMap();

  layers.AppendNewLayer(width, height);
  layers.At(0)->SetClearColor({1, 1, 1, 1});
  layers.At(0)->SetBlendFactors(GL_ONE, GL_ZERO);
  layers.At(0)->Clear();
  layers.AppendNewLayer(width, height);
  layers.SetCurrentIndex(0);
  targetLayer = layers.At(0);

  // Thousands of dabs pile up here: bytes would leave rings and coloured fringes.
  for (auto* layer : {&drawingLayer, &wetLayer, &alphaLayer})
    *layer = std::make_unique<Layer>(width, height, Rgba{}, Layer::Depth::HalfFloat);
  for (auto* layer : {&scratchLayer, &pingPong[0], &pingPong[1]}) *layer = std::make_unique<Layer>(width, height);
  for (auto* layer : {&drawingLayer, &wetLayer, &alphaLayer, &scratchLayer, &pingPong[0], &pingPong[1]})
    (*layer)->Clear();
  picture_ = pingPong[0].get();
  DamageEverything();
  draw.BindFramebuffer(hostFramebuffer_, viewWidth, viewHeight);
}

void DrawingRenderer::OnSurfaceChanged(int width, int height, float scaleX, float scaleY) {
  viewWidth = std::max(width, 1), viewHeight = std::max(height, 1);
  contentScale = context.contentScale = {scaleX, scaleY};
  viewChanged_ = true;
}

void DrawingRenderer::SetFrame(int x, int y, int width, int height) {
  if (!HasSurface() || width <= 0 || height <= 0) return;
  const Rect moved{float(x), float(y), float(width), float(height)};
  sticker.MoveWithCanvas(frame, moved);
  frame = moved;
  viewChanged_ = true;
}

void DrawingRenderer::SetClearColor(float r, float g, float b) {
  clearColor = {r, g, b, 1};
  viewChanged_ = true;
}

void DrawingRenderer::UseContext() {
  if (depth_ > 0) return;  // it is in use
  MakeContextCurrent();
  if (gl::alive) draw.Forget();
}

void DrawingRenderer::SetShaderFolder(const std::string& folder) {
  ShaderProgram::SetFolder(folder);
  DamageEverything();
}

void DrawingRenderer::ResetColorMap() {
  constexpr float kCell = 4;  // canvas pixels
  context.colorMap.Reset(float(canvasWidth), float(canvasHeight), kCell);
}

void DrawingRenderer::Forget(const Layer* gone) {
  if (targetLayer == gone) targetLayer = drawingLayer.get();
  for (auto* layer : {&drawingLayer, &wetLayer, &alphaLayer, &scratchLayer, &pingPong[0], &pingPong[1]})
    if (*layer) (*layer)->Forget(gone);
  for (int i = 0; i < layers.Count(); ++i) layers.At(i)->Forget(gone);
}

// --- Where things are --------------------------------------------------------------------------------------------

// A layer may have a size of its own; its points then differ from the canvas's.
static Vec2 PointsOfLayerInFrame(const DrawingRenderer& renderer) {
  const Layer* current = renderer.layers.Current();
  const float width = current ? float(current->width()) : float(renderer.canvasWidth);
  const float height = current ? float(current->height()) : float(renderer.canvasHeight);
  return {width / renderer.frame.width, height / renderer.frame.height};
}

Vec2 DrawingRenderer::ViewToCanvas(Vec2 point) const {
  const Vec2 ratio = PointsOfLayerInFrame(*this);
  return {ratio.x * (point.x - frame.x / contentScale.x), ratio.y * (point.y - frame.y / contentScale.y)};
}

Vec2 DrawingRenderer::CanvasToView(Vec2 point) const {
  const Vec2 ratio = PointsOfLayerInFrame(*this);
  return {point.x / ratio.x + frame.x / contentScale.x, point.y / ratio.y + frame.y / contentScale.y};
}

static DrawState::Box BoxOf(float left, float top, float right, float bottom, int width, int height) {
  const int x0 = int(std::clamp(std::floor(left) - 1, 0.f, float(width)));
  const int x1 = int(std::clamp(std::ceil(right) + 1, 0.f, float(width)));
  const int y0 = int(std::clamp(std::floor(top) - 1, 0.f, float(height)));
  const int y1 = int(std::clamp(std::ceil(bottom) + 1, 0.f, float(height)));
  return {x0, height - y1, x1 - x0, y1 - y0};
}

DrawState::Box DrawingRenderer::LayerBox(const Rect& r) const {
  if (r.IsEmpty()) return {};
  return BoxOf(r.x * contentScale.x, r.y * contentScale.y, (r.x + r.width) * contentScale.x,
               (r.y + r.height) * contentScale.y, canvasWidth, canvasHeight);
}

DrawState::Box DrawingRenderer::ViewBox(const Rect& r) const {
  if (r.IsEmpty()) return {};
  // Smoothing draws a pixel of the canvas into its neighbours, too.
  const float zoomX = frame.width / float(canvasWidth), zoomY = frame.height / float(canvasHeight);
  const float left = (r.x * contentScale.x - 1) * zoomX + frame.x, top = (r.y * contentScale.y - 1) * zoomY + frame.y;
  return BoxOf(left, top, left + (r.width * contentScale.x + 2) * zoomX, top + (r.height * contentScale.y + 2) * zoomY,
               viewWidth, viewHeight);
}

// --- Events ------------------------------------------------------------------------------------------------------

void DrawingRenderer::QueueEvent(std::string name, std::function<void()> run) {
  events_.push_back({std::move(name), std::move(run)});
}

void DrawingRenderer::QueueEventFirst(std::string name, std::function<void()> run) {
  events_.push_front({std::move(name), std::move(run)});
}

void DrawingRenderer::RunEvents() {
  while (!events_.empty()) {
    const Event event = std::move(events_.front());
    events_.pop_front();
    if (!event.name.empty()) Trace("DRAWING_RENDERER", "New event: %s\n", event.name.c_str());
    event.run();
  }
}

// --- The frame ---------------------------------------------------------------------------------------------------

bool DrawingRenderer::RequestFlush() {
  if (input.InProgress() || input.TapPending() || sticker.gesture || HasEvents()) flushRequested_ = true;
  return flushRequested_;
}

void DrawingRenderer::OnDrawFrame() {
  if (!HasSurface()) return;  // events wait for it
  if (depth_ > 0) return;     // asked for by a callback of the frame that is being drawn
  ++depth_;
  draw.Forget();

  if (std::exchange(flushRequested_, false)) {
    input.strokeEnded = true;
    if (sticker.gesture) sticker.EndGesture();
  }
  if (sticker.gesture) {
    MoveSticker();
  } else if (input.InProgress()) {
    DrawStroke();
  } else if (input.TapPending()) {
    DrawTap();
  }
  if (!sticker.gesture && !input.InProgress()) {
    RunEvents();
    if (!pixels.isRenderLayer) targetLayer = wetPaint.IsStrokeWet() ? drawingLayer.get() : layers.Current();
  }
  fills.AdvanceFillAnimation();

  const bool everything = std::exchange(everythingDamaged_, false);
  Rect changed = wetPaint.WithEdges(std::exchange(damage_, {}));
  if (everything || !changed.IsEmpty()) CompositeLayers(everything ? Rect{} : changed);
  // The host's framebuffer keeps the rest; only a sticker's outline moves by itself.
  changed.Unite(sticker.Area());
  if (everything || viewChanged_)
    DrawView({});
  else if (!changed.IsEmpty())
    DrawView(changed);
  viewChanged_ = false;
  glFlush();
  --depth_;
  if (resetAfterFrame_) Reset();
}

void DrawingRenderer::Rehearse() {
  const bool frameIsDue = everythingDamaged_ || !damage_.IsEmpty() || HasEvents();
  if (!HasSurface() || depth_ > 0 || frameIsDue) return;
  if (input.InProgress() || input.TapPending() || sticker.Exists() || pixels.isRenderLayer) return;
  if (wetPaint.IsStrokeWet() || preset.IsLasso()) return;  // the stroke would dry it; a lasso paints nothing
  UseContext();
  const auto ruler = std::exchange(context.mapPoint, {});
  const Vec2 middle{frame.x + frame.width / 2, frame.y + frame.height / 2};
  StrokeInput sample{.hasPressure = true, .pressure = 0.5f};
  input.OnTouchBegan(sample, middle.x, middle.y, true);
  while (++sample.time < 5) input.OnTouchMoved(sample, middle.x + 8 * float(sample.time), middle.y);
  DrawStroke();
  CompositeLayers(damage_);
  input.CancelStroke();
  RunEvents();
  CompositeLayers(std::exchange(damage_, {}));
  context.mapPoint = ruler;
}

void DrawingRenderer::MoveSticker() {
  sticker.FollowTouch();
  input.strokeBegan = false;
  if (input.strokeEnded) sticker.EndGesture();
}

void DrawingRenderer::DrawStroke() {
  if (std::exchange(input.strokeBegan, false)) {
    sticker.CommitPending();
    stroke.BeginStroke(false);
  }
  Damage(stroke.RenderStroke(input.strokeEnded));
  if (!input.strokeEnded) return;
  stroke.EndStroke();
  input.Clear();
}

void DrawingRenderer::DrawTap() {
  sticker.CommitPending();
  stroke.BeginStroke(true);
  Damage(stroke.RenderTap());
  stroke.EndStroke();
  input.Clear();
}

void DrawingRenderer::CompositeLayers(const Rect& changed, bool checker) {
  const int painted = stroke.PaintedLayer();
  const bool floating = stroke.HasFloating();
  // A layer that only lies over the others is drawn on top of their picture. Every other one needs that picture as
  // its backdrop, and draws the next one.
  std::vector<int> drawn;
  const auto needsBackdrop = [&](int i) {
    const Layer& layer = *layers.At(i);
    if (i == 0 || layer.IsHidden() || layer.GetCompositingMode() != Normal) return true;
    return i == painted && floating && !stroke.LiesOnTop(layer);
  };
  int pictures = 0;
  for (int i = 0; i < layers.Count(); ++i) {
    const Layer& layer = *layers.At(i);
    const bool floats = i == painted && (layer.IsHidden() ? sticker.Exists() : floating);
    if (i > 0 && !floats && (layer.IsHidden() || layer.IsBlank())) continue;
    drawn.push_back(i);
    pictures += needsBackdrop(i);
  }
  Layer& result = *pingPong[pictures % 2];
  if (!changed.IsEmpty() && picture_ != &result) CopyBox(*picture_, {0, 0, canvasWidth, canvasHeight}, result, 0, 0);
  picture_ = &result;

  const Scissored scissor(LayerBox(changed));
  const Layer* below = nullptr;
  pictures = 0;
  for (const int i : drawn) {
    Layer& layer = *layers.At(i);
    const bool onTop = !needsBackdrop(i);
    Layer& destination = *pingPong[(pictures += !onTop) % 2];
    if (layer.IsHidden() && i == 0) {
      if (checker)
        pixels.DrawChecker(destination);
      else
        destination.Clear();
    } else if (layer.IsHidden()) {
      scratchLayer->Clear();
      sticker.Draw(*scratchLayer);
      scratchLayer->SetOpacity(layer.GetOpacity());
      scratchLayer->SetCompositingMode(layer.GetCompositingMode());
      DrawAs(*scratchLayer, destination, below, GL_ZERO);
      scratchLayer->SetOpacity(1);
      scratchLayer->SetCompositingMode(Normal);
    } else if (i == painted && floating) {
      stroke.CompositeCurrentLayer(layer, destination, below);
    } else {
      DrawAs(layer, destination, onTop ? nullptr : below, onTop ? GL_ONE_MINUS_SRC_ALPHA : GL_ZERO);
    }
    below = &destination;
  }
}

const Layer& DrawingRenderer::CompositeDocument(bool checker) {
  const bool transparent = !checker && layers.At(0)->IsHidden();
  if (everythingDamaged_ || !damage_.IsEmpty() || transparent) CompositeLayers({}, checker);
  everythingDamaged_ = transparent;
  damage_ = {};
  return *picture_;
}

void DrawingRenderer::DrawView(const Rect& changed) {
  draw.BindFramebuffer(hostFramebuffer_, viewWidth, viewHeight);
  const auto box = ViewBox(changed);
  const Scissored scissor(box);
  const DrawState::Box now = changed.IsEmpty()
                                 ? DrawState::Box{0, 0, viewWidth, viewHeight}
                                 : DrawState::Box{box.x, viewHeight - box.y - box.height, box.width, box.height};
  shown_ = Around(shown_, now);
  const Rect view{0, 0, float(viewWidth), float(viewHeight)};
  glClearColor(clearColor.r, clearColor.g, clearColor.b, clearColor.a);
  glClear(GL_COLOR_BUFFER_BIT);
  pixels.DrawBackground();

  draw.UseProgram(ShaderProgram::Get("basicShader"));
  draw.SetPixels(view);
  draw.BlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
  draw.Color(1, 1, 1, 1);
  draw.BindTexture(picture_->surface().name());
  const bool oneToOne = frame.width == float(canvasWidth) && frame.height == float(canvasHeight);
  draw.SetFilter(oneToOne ? GL_NEAREST : GL_LINEAR);
  draw.DrawQuad(frame);

  sticker.DrawOutline();
  fills.DrawLassoOutline();
}

}  // namespace engine
