// The frame: see the top of renderer.h.

#include "engine/gl/shader_program.h"
#include "engine/renderer.h"

namespace engine {

// --- Events ------------------------------------------------------------------------------------------------------

void DrawingRenderer::QueueEvent(std::string name, std::function<void()> run) {
  events_.push_back({std::move(name), std::move(run)});
}

void DrawingRenderer::QueueEventFirst(std::string name, std::function<void()> run) {
  events_.push_front({std::move(name), std::move(run)});
}

void DrawingRenderer::RunEvents() {
  if (!events_.empty()) Trace("DRAWING_RENDERER", "Event queue not empty: %s\n", "managing events.");
  while (!events_.empty()) {
    const Event event = std::move(events_.front());
    events_.pop_front();
    bucket.Finish();
    if (!event.name.empty()) Trace("DRAWING_RENDERER", "New event: %s\n", event.name.c_str());
    event.run();
  }
}

// --- What has changed --------------------------------------------------------------------------------------------

void DrawingRenderer::Damage(const Rect& canvasPoints, const Layer* layer) {
  if (canvasPoints.IsEmpty()) return;
  damage_.Unite(canvasPoints);
  wetPaint.Changed(canvasPoints);
  composite.Changed(layer, LayerBox(canvasPoints));
}

void DrawingRenderer::DamageEverything(const Layer* layer) {
  DamageAllRows();
  composite.Changed(layer, {});
}

void DrawingRenderer::DamageLook(const Layer* layer) {
  DamageAllRows();
  composite.ExpectChangesOf(layer);
}

void DrawingRenderer::DamageAllRows() {
  everythingDamaged_ = true;
  if (rowsWhileHeld_) rowsWhileHeld_ = 0;
}

// --- The frame ---------------------------------------------------------------------------------------------------

bool DrawingRenderer::RequestFlush() {
  if (input.InProgress() || input.TapPending() || sticker.gesture || HasEvents() || bucket.IsFilling())
    flushRequested_ = true;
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
    bucket.Finish();
  }
  if (sticker.gesture || input.InProgress() || input.TapPending()) bucket.Finish();
  if (input.InProgress() || input.TapPending()) rowsWhileHeld_.reset();
  if (sticker.gesture) {
    MoveSticker();
  } else if (input.InProgress()) {
    DrawStroke();
  } else if (input.TapPending()) {
    DrawTap();
  }
  if (!sticker.gesture && !input.InProgress()) {
    RunEvents();
    if (!pixels.isRenderLayer) targetLayer = wetPaint.IsStrokeWet() ? drawingLayer.get() : layers.GetCurrentLayer();
    while (!rowsWhileHeld_ && MakeNextSurfaceForBlending()) continue;
  }
  bucket.Continue();
  fills.AdvanceFillAnimation();
  if (rowsWhileHeld_) return EndFrame();

  const bool everything = std::exchange(everythingDamaged_, false);
  Rect changed = wetPaint.WithEdges(std::exchange(damage_, {}));
  if (everything || !changed.IsEmpty()) {
    fills.StopFillAnimation();  // it would cover what is new
    composite.Draw(LayerBox(everything ? Rect{} : changed));
  }
  sticker.MoveOutline();
  changed.Unite(sticker.Area());
  if (everything || viewChanged_)
    ViewHasChanged({});
  else if (!changed.IsEmpty())
    ViewHasChanged(changed);
  viewChanged_ = false;
  hasPicture_ = true;
  composite.PictureAt(ViewScale() * shownScale);
  glFlush();
  EndFrame();
}

void DrawingRenderer::EndFrame() {
  --depth_;
  if (resetAfterFrame_) Reset();
}

bool DrawingRenderer::MakeNextSurface() {
  if (!HasSurface() || depth_ > 0 || input.InProgress()) return false;
  if (rowsWhileHeld_) return true;  // a drawing that is being opened makes its own first
  if (stroke.MakeNextSurface() || wetPaint.MakeNextSurface()) return true;
  const Layer* painted = drawingLayer->IsWet() ? wetLayer.get() : layers.GetCurrentLayer();
  if (painted && painted->MakeRowsBeside()) return true;
  return preset.Traits().colorBlending && context.colorMap.MakeMemory();
}

bool DrawingRenderer::JoinNextLayers() {
  if (!HasSurface() || depth_ > 0 || input.InProgress() || sticker.gesture) return false;
  if (everythingDamaged_ || !damage_.IsEmpty() || HasEvents()) return false;  // a frame is due, which asks again
  return composite.JoinNextLayers();
}

void DrawingRenderer::HoldView() {
  hasPicture_ = false;
  rowsWhileHeld_ = 0;
  everythingDamaged_ = true;
}

bool DrawingRenderer::CompositeNextPart() {
  if (!HasSurface() || depth_ > 0 || !rowsWhileHeld_) return false;
  // New memory takes long, so one a turn.
  if (drawingLayer->MakeSurface() || composite.MakeNextPicture() || MakeNextSurfaceForBlending()) return true;
  *rowsWhileHeld_ += composite.DrawRows(*rowsWhileHeld_);
  glFlush();  // or all parts would be drawn with the last
  if (*rowsWhileHeld_ < canvasHeight) return true;
  rowsWhileHeld_.reset();
  everythingDamaged_ = false;
  viewChanged_ = true;
  return true;
}

// A stroke on a translucent or blended layer is shown through these. It shall not have to wait for them.
bool DrawingRenderer::MakeNextSurfaceForBlending() {
  if (stroke.LiesOnTop(*layers.GetCurrentLayer())) return false;
  return scratchLayer->MakeSurface() || composite.MakeBackdrop();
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
  Damage(stroke.RenderStroke(input.strokeEnded), targetLayer);
  if (!input.strokeEnded) return;
  stroke.EndStroke();
  input.Clear();
}

void DrawingRenderer::DrawTap() {
  sticker.CommitPending();
  stroke.BeginStroke(true);
  Damage(stroke.RenderTap(), targetLayer);
  stroke.EndStroke();
  input.Clear();
}

const Layer& DrawingRenderer::CompositeDocument(bool checker) {
  const bool transparent = !checker && layers.GetLayer(0)->IsHidden();
  if (everythingDamaged_ || !damage_.IsEmpty() || transparent) {
    composite.Draw({}, checker);
    viewChanged_ = true;  // it hasn't seen the damage yet
  }
  everythingDamaged_ = transparent;
  damage_ = {};
  return composite.Picture();
}

// --- The view ----------------------------------------------------------------------------------------------------

void DrawingRenderer::ViewHasChanged(const Rect& canvasPoints) {
  const auto box = ViewBox(canvasPoints);
  const bool everything = canvasPoints.IsEmpty();
  const DrawState::Box before{changedPart_.x, changedPart_.y, changedPart_.width, changedPart_.height},
      now = everything ? DrawState::Box{0, 0, viewWidth, viewHeight}
                       : DrawState::Box{box.x, viewHeight - box.y - box.height, box.width, box.height},
      both = Around(before, now);
  changedPart_ = {both.x, both.y, both.width, both.height};
}

std::unique_ptr<Layer> DrawingRenderer::CopyView() {
  auto copy = std::make_unique<Layer>(viewWidth, viewHeight);
  const Layer& picture = composite.PictureAt(ViewScale());
  copy->BindFramebuffer();
  DrawPicture(picture, {.width = viewWidth, .height = viewHeight, .part = {0, 0, viewWidth, viewHeight}});
  return copy;
}

bool DrawingRenderer::DrawView(const ViewTarget& target) const {
  if (!hasPicture_) return false;
  draw.Forget();  // the context may be another one
  DrawPicture(composite.LastPictureAt(ViewScale() * shownScale), target);
  return true;
}

// Leads from clip coordinates of the view to those of the framebuffer. An upright sheet lies on whole pixels: between
// them its last line would be cut off, and one that is shown pixel by pixel would be soft.
static Matrix PlacementIn(const ViewTarget& target, const Rect& view, const Rect& frame, bool upright) {
  auto [a, b, c, d, e, f] = target.place;
  if (upright) {
    const auto stretch = [](float length) {
      const float whole = std::round(length);
      return whole == 0 ? 1 : whole / length;
    };
    const float x = a * frame.x + c * frame.y + e, y = b * frame.x + d * frame.y + f;
    const float wider = stretch(a * frame.width + c * frame.height),
                taller = stretch(b * frame.width + d * frame.height);
    a *= wider, c *= wider, e = std::round(x) + (e - x) * wider;
    b *= taller, d *= taller, f = std::round(y) + (f - y) * taller;
  }
  const Matrix place{{a, b, 0, 0, c, d, 0, 0, 0, 0, 1, 0, e, f, 0, 1}};
  Matrix unit;  // clip coordinates of the view to its pixels
  unit.Translate(view.width / 2, view.height / 2).Scale(view.width / 2, -view.height / 2);
  return Matrix::Points(float(target.width), float(target.height)) * place * unit;
}

void DrawingRenderer::DrawPicture(const Layer& picture, const ViewTarget& target) const {
  const auto& [a, b, c, d, e, f] = target.place;
  const float scaleX = std::hypot(a, b), scaleY = std::hypot(c, d);
  const bool upright = (b == 0 && c == 0) || (a == 0 && d == 0);
  const bool oneToOne = upright && std::abs(frame.width * scaleX - float(picture.width())) < 0.01f &&
                        std::abs(frame.height * scaleY - float(picture.height())) < 0.01f;
  const Rect view{0, 0, float(viewWidth), float(viewHeight)};
  const Matrix placement = PlacementIn(target, view, frame, upright);
  const ViewPart& part = target.part;
  draw.BindFramebuffer(draw.framebuffer(), target.width, target.height);
  const Scissored scissor({part.x, target.height - part.y - part.height, part.width, part.height});
  draw.placement = &placement;

  glClearColor(clearColor.r, clearColor.g, clearColor.b, clearColor.a);
  glClear(GL_COLOR_BUFFER_BIT);
  const bool hasBackground = pixels.DrawBackground();

  draw.UseProgram(ShaderProgram::Get(hasBackground ? "basicShader" : "viewShader"));
  draw.SetPixels(view);
  draw.BlendFunc(GL_ONE, hasBackground ? GL_ONE_MINUS_SRC_ALPHA : GL_ZERO);
  if (hasBackground)
    draw.Color(1, 1, 1, 1);
  else
    draw.Color(clearColor.r, clearColor.g, clearColor.b, clearColor.a);
  draw.BindTexture(picture.surface().name());
  draw.SetFilter(oneToOne ? GL_NEAREST : GL_LINEAR);
  draw.DrawQuad(frame);

  fills.DrawFillAnimation();
  sticker.DrawOutline();
  fills.DrawLassoOutline();
  draw.placement = nullptr;
  draw.BindTexture(0);  // another context would keep it alive when it is deleted here
}

}  // namespace engine
