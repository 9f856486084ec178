// The surface and its layers, and where things are on them. Frames are in frame.cpp.

#include "engine/renderer.h"

#include <algorithm>
#include <cmath>

#include "engine/gl/shader_program.h"

namespace engine {

static const char* NameOf(UndoStack::Event event) {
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
  bucket.GiveUp();
  undo.Clear();
  snapshots.Close();
  targetLayer = nullptr;
  layers.FreeAllLayers();
  preset.Reset();
  pixels.Reset();
  composite.Reset();
  for (auto* layer : {&drawingLayer, &wetLayer, &alphaLayer, &scratchLayer}) layer->reset();
  for (auto& rows : rowsBeside) rows.reset();
  dirty = damage_ = {};
  flushRequested_ = false;
  rowsWhileHeld_.reset();
  hasPicture_ = false;
  gl::alive = false;
}

void DrawingRenderer::OnSurfaceCreated(int width, int height, float scaleX, float scaleY) {
  if (HasSurface() || width <= 0 || height <= 0) return;
  gl::alive = true;
  draw.Forget();

  canvasWidth = viewWidth = width, canvasHeight = viewHeight = height;
  frame = {0, 0, float(width), float(height)};
  contentScale = context.contentScale = {scaleX, scaleY};
  ResetColorMap();

  layers.AppendNewLayer(width, height);
  layers.GetLayer(0)->SetClearColor({1, 1, 1, 1});
  layers.GetLayer(0)->Clear();
  layers.AppendNewLayer(width, height);
  layers.SetCurrentLayerIndex(0);
  targetLayer = layers.GetLayer(0);

  // Thousands of dabs pile up here: bytes would leave rings and coloured fringes.
  for (auto* layer : {&drawingLayer, &wetLayer, &alphaLayer})
    *layer = std::make_unique<Layer>(Layer::OnDemand{}, width, height, Layer::Depth::HalfFloat);
  scratchLayer = std::make_unique<Layer>(Layer::OnDemand{}, width, height);
  composite.Create(width, height);
  if (!rowsWhileHeld_) drawingLayer->MakeSurface();
  DamageEverything();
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

void DrawingRenderer::SetShownScale(float scale) {
  shownScale = scale;
  if (hasPicture_) composite.PictureAt(ViewScale() * shownScale);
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
  composite.Forget(gone);
  for (auto* layer : {&drawingLayer, &wetLayer, &alphaLayer, &scratchLayer})
    if (*layer) (*layer)->Forget(gone);
  for (int i = 0; i < layers.GetLayerCount(); ++i) layers.GetLayer(i)->Forget(gone);
}

// --- Where things are --------------------------------------------------------------------------------------------

Vec2 DrawingRenderer::ViewToCanvas(Vec2 point) const {
  const float x = float(canvasWidth) / frame.width, y = float(canvasHeight) / frame.height;
  return {x * (point.x - frame.x / contentScale.x), y * (point.y - frame.y / contentScale.y)};
}

Vec2 DrawingRenderer::CanvasToView(Vec2 point) const {
  const float x = float(canvasWidth) / frame.width, y = float(canvasHeight) / frame.height;
  return {point.x / x + frame.x / contentScale.x, point.y / y + frame.y / contentScale.y};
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
  // Smoothing draws a pixel of the canvas into its neighbours, too, and so does halving.
  const float zoomX = frame.width / float(canvasWidth), zoomY = frame.height / float(canvasHeight);
  const float more = std::max(1.f, 1 / (ViewScale() * shownScale));
  const float left = (r.x * contentScale.x - more) * zoomX + frame.x;
  const float top = (r.y * contentScale.y - more) * zoomY + frame.y;
  return BoxOf(left, top, left + (r.width * contentScale.x + 2 * more) * zoomX,
               top + (r.height * contentScale.y + 2 * more) * zoomY, viewWidth, viewHeight);
}

}  // namespace engine
