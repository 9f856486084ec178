#include "engine/sticker/sticker.h"

#include <numbers>

#include "engine/fill/polygon.h"
#include "engine/gl/shader_program.h"
#include "engine/renderer.h"
#include "engine/sticker/marching_ants.h"
#include "engine/sticker/sticker_gesture.h"

namespace engine {
namespace {

using Path = std::vector<Vec2>;

struct Box {
  int left, top, width, height;
};

// Everything that isn't fully transparent. RGBA, first row on top.
Box OpaqueBox(const Image& image) {
  int left = image.width, top = image.height, right = -1, bottom = -1;
  for (int y = 0; y < image.height; ++y) {
    const std::uint8_t* alpha = &image.pixels[std::size_t(y) * image.width * 4] + 3;
    int first = 0, last = image.width - 1;
    while (first < image.width && !alpha[first * 4]) ++first;
    if (first == image.width) continue;
    while (!alpha[last * 4]) --last;
    left = std::min(left, first), right = std::max(right, last);
    top = std::min(top, y), bottom = y;
  }
  return {left, top, std::max(0, right - left + 1), std::max(0, bottom - top + 1)};
}

// A line of single pixels can't be grabbed.
bool HasContent(const Image& image) {
  const Box box = OpaqueBox(image);
  return box.width > 1 && box.height > 1;
}

Image Cropped(const Image& image, const Box& box) {
  Image cropped{box.width, box.height, 4, {}};
  cropped.pixels.reserve(std::size_t(box.width) * box.height * 4);
  for (int y = box.top; y < box.top + box.height; ++y) {
    const auto row = image.pixels.begin() + (std::size_t(y) * image.width + box.left) * 4;
    cropped.pixels.insert(cropped.pixels.end(), row, row + box.width * 4);
  }
  return cropped;
}

}  // namespace

class Sticker {
 public:
  Sticker(Image image, Vec2 size, Vec2 centre, Vec2 scale)
      : image(std::move(image)), size(size), gesture(centre, scale) {
    texture = Texture::Create(this->image, Wrap::Clamp, Mipmaps::Yes);
  }

  // From the view into the sticker's own points, around its centre.
  Vec2 ToLocal(Vec2 point) const {
    const Vec2 offset = Turned(point - gesture.GetCentre(), -gesture.GetRotation()), scale = gesture.GetScale();
    return {offset.x / scale.x, offset.y / scale.y};
  }

  Vec2 ToView(Vec2 local) const {
    const Vec2 scale = gesture.GetScale();
    return gesture.GetCentre() + Turned({local.x * scale.x, local.y * scale.y}, gesture.GetRotation());
  }

  bool HitTest(Vec2 point) const {
    const Vec2 local = ToLocal(point);
    if (outlines.empty()) return std::abs(local.x) <= size.x / 2 && std::abs(local.y) <= size.y / 2;
    return std::ranges::any_of(outlines, [&](const Path& path) { return polygon::WindingNumber(path, local) != 0; });
  }

  Image image;  // first row on top
  TexturePtr texture;
  Vec2 size;                   // points
  std::vector<Path> outlines;  // of a cut, around the centre, in the sticker's own points
  StickerGesture gesture;      // where it is
  float outlineSpeed = 0.25f;  // of the marching ants, a frame

  int layer = 0;                   // that it was lifted off
  UndoStack::RecordId lifted = 0;  // the record with the pixels of that moment
  bool isCopy = false;             // its pixels lie in the layer already
};

StickerHolder::StickerHolder(DrawingRenderer& renderer) : renderer_(renderer) {}
StickerHolder::~StickerHolder() = default;

bool StickerHolder::IsUnmoved() const { return sticker_ && sticker_->gesture.IsUnchanged(); }

bool StickerHolder::HitTest(Vec2 viewPoint) const { return sticker_ && sticker_->HitTest(viewPoint); }

bool StickerHolder::SetOutlineSpeed(float step) {
  if (sticker_) sticker_->outlineSpeed = step;
  return sticker_ != nullptr;
}

// --- Lifting and laying down -------------------------------------------------------------------------------------

void StickerHolder::CreateFromLayer(int index) {
  renderer_.layers.Settle();
  Layer* layer = renderer_.layers.GetLayer(index);
  if (!layer || layer->IsEmpty()) return;
  Image image{layer->width(), layer->height(), 4, layer->ReadPicture()};
  if (!HasContent(image)) return;
  Lift(std::move(image), index);
  layer->ClearAll();
  renderer_.DamageEverything(layer);
}

bool StickerHolder::CreateFromCut(int layer, Image image, std::vector<Path> outlines) {
  if (!HasContent(image)) return false;
  Lift(std::move(image), layer);
  const Vec2 centre = renderer_.ViewToCanvas(sticker_->gesture.GetCentre());
  for (Path& path : outlines) {
    for (Vec2& point : path) point = point - centre;
    if (!path.empty()) path.push_back(path.front());
  }
  sticker_->outlines = std::move(outlines);
  return true;
}

// Keeps the layer for undo; the caller then takes the pixels off it.
void StickerHolder::Lift(Image image, int index) {
  renderer_.dirty = renderer_.WholeCanvas();
  {
    UndoGroup group(renderer_.undo, UndoStack::Step::Tentative);
    renderer_.layers.StackLayer(index);
  }
  const Box box = OpaqueBox(image);
  const Layer& layer = *renderer_.layers.GetLayer(index);
  const Rect& frame = renderer_.frame;
  const Vec2 scale = renderer_.contentScale;
  const float zoom = frame.width / layer.width();
  const Vec2 middle{box.left + box.width / 2.0f, box.top + box.height / 2.0f};  // of the content, in layer pixels
  const Vec2 centre{(frame.x + middle.x * zoom) / scale.x, (frame.y + middle.y * zoom) / scale.y};
  if (box.width != image.width || box.height != image.height) image = Cropped(image, box);
  sticker_ = std::make_unique<Sticker>(std::move(image), Vec2{box.width / scale.x, box.height / scale.y}, centre,
                                       Vec2{zoom, zoom});
  sticker_->layer = index;
  sticker_->lifted = renderer_.undo.Last();
}

bool StickerHolder::CommitPending() {
  if (!sticker_) return false;
  const bool wasUndone = LayDown();
  sticker_.reset();
  renderer_.DamageEverything(renderer_.layers.GetCurrentLayer());
  return wasUndone;
}

bool StickerHolder::LayDown() {
  const Sticker& sticker = *sticker_;
  const bool unchanged = sticker.gesture.IsUnchanged();
  if (unchanged && sticker.isCopy) return true;
  if (unchanged && renderer_.undo.Last() == sticker.lifted) {
    // Taken back for good: a redo would lift the pixels again, and no sticker would hold them.
    renderer_.undo.UndoForGood(sticker.lifted);
    return true;
  }
  renderer_.undo.Confirm();
  const int current = renderer_.layers.GetCurrentLayerIndex();
  if (sticker.isCopy || current != sticker.layer) {  // else lifting it has kept the pixels for undo
    renderer_.dirty = renderer_.WholeCanvas();
    renderer_.layers.StackLayer(current);
  }
  Layer* layer = renderer_.layers.GetCurrentLayer();
  if (!layer) return false;
  // Soft edges fit together again exactly when they are added to what the lifting has left of them.
  const bool fitsBack = unchanged && current == sticker.layer && current > 0;
  Draw(*layer, fitsBack ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA);
  layer->SetEmpty(false);
  return false;
}

void StickerHolder::Cancel() {
  if (!sticker_) return;
  if (!sticker_->isCopy) renderer_.undo.UndoForGood(sticker_->lifted);
  sticker_.reset();
  renderer_.DamageLook();
}

void StickerHolder::Remove() {
  renderer_.undo.Confirm();
  sticker_.reset();
  renderer_.DamageLook();
}

void StickerHolder::GetPNG(const HostHandler& handler) {
  Bytes png;
  if (sticker_ && Responds(handler, "onStickerPNGReady", "([B)V")) {
    const Image& image = sticker_->image;
    png = makeBytes(Png_EncodeRGBA(image.width, image.height, image.pixels.data()));
  }
  Notify(handler, "onStickerPNGReady", "([B)V", {png});
}

// --- Gestures ----------------------------------------------------------------------------------------------------

void StickerHolder::FollowTouch() {
  if (!sticker_) return;
  renderer_.Damage(Area(), renderer_.drawingLayer.get());  // where it leaves, and below where it arrives
  TouchInput& input = renderer_.input;
  if (input.strokeBegan) sticker_->gesture.BeginTransform(input.strokeStart);
  sticker_->gesture.TouchMoved(input.touchPoint);
  sticker_->gesture.ApplyTwoFinger([this] {
    LayDown();
    renderer_.Damage(Area(), renderer_.layers.GetCurrentLayer());
    sticker_->isCopy = true;
    sticker_->layer = renderer_.layers.GetCurrentLayerIndex();
  });
  renderer_.Damage(Area(), renderer_.drawingLayer.get());
}

void StickerHolder::EndGesture() {
  if (sticker_) sticker_->gesture.TouchEnded(renderer_.input.touchPoint);
  gesture = false;
  renderer_.DamageLook();
}

void StickerHolder::OnSecondTouchBegan(float x, float y, bool trembles) {
  if (!sticker_) return;
  StickerGesture& two = sticker_->gesture;
  const Vec2 first = renderer_.input.strokeStart;
  const Vec2 second = ViewPoint(x, y);
  if (renderer_.input.strokeBegan && sticker_->HitTest((first + second) * 0.5f)) gesture = true;  // held between them
  if (!two.IsTouched() && (gesture || sticker_->HitTest(first))) two.BeginTransform(first);
  two.SecondTouchBegan(second, trembles);
}

void StickerHolder::OnSecondTouchMoved(float x, float y) {
  if (sticker_) sticker_->gesture.SecondTouchMoved(ViewPoint(x, y));
}

void StickerHolder::OnSecondTouchEnded(float, float) {
  if (sticker_) sticker_->gesture.SecondTouchEnded();
}

void StickerHolder::ScaleAbout(Vec2 point, float step) {
  if (!sticker_ || gesture) return;
  renderer_.Damage(Area(), renderer_.drawingLayer.get());
  sticker_->gesture.ScaleAbout(point, step);
  renderer_.Damage(Area(), renderer_.drawingLayer.get());
}

Vec2 StickerHolder::ViewPoint(float x, float y) const {
  return {x / renderer_.contentScale.x, y / renderer_.contentScale.y};
}

void StickerHolder::MoveWithCanvas(const Rect& oldFrame, const Rect& newFrame) {
  if (!sticker_ || oldFrame.width <= 0 || newFrame.width <= 0) return;
  const float zoom = newFrame.width / oldFrame.width;
  const Vec2 from = ViewPoint(oldFrame.x, oldFrame.y), to = ViewPoint(newFrame.x, newFrame.y);
  sticker_->gesture.FollowCanvas([=](Vec2 point) { return to + (point - from) * zoom; }, zoom);
}

// --- Drawing -----------------------------------------------------------------------------------------------------

Rect StickerHolder::Area() const {
  if (!sticker_) return {};
  const Vec2 half = sticker_->size * 0.5f;
  Rect area;  // points of the view
  const auto add = [&](Vec2 local) {
    constexpr float kLine = 2;  // the outline is drawn around its points
    const Vec2 point = sticker_->ToView(local);
    area.Unite({point.x - kLine, point.y - kLine, 2 * kLine, 2 * kLine});
  };
  for (const Vec2 corner : {Vec2{-half.x, -half.y}, Vec2{half.x, -half.y}, half, Vec2{-half.x, half.y}}) add(corner);
  for (const Path& path : sticker_->outlines) std::ranges::for_each(path, add);

  const Rect& frame = renderer_.frame;
  const float x = renderer_.canvasWidth / frame.width, y = renderer_.canvasHeight / frame.height;
  const Vec2 origin = ViewPoint(frame.x, frame.y);
  return {(area.x - origin.x) * x, (area.y - origin.y) * y, area.width * x, area.height * y};
}

void StickerHolder::Draw(const Layer& destination, GLenum blendDestination) {
  if (!sticker_) return;
  const StickerGesture& gesture = sticker_->gesture;
  const Image& image = sticker_->image;
  const Vec2 scale = renderer_.contentScale;
  const float zoom = destination.width() / renderer_.frame.width;  // pixels of the layer in one of the view
  Vec2 centre{(gesture.GetCentre().x * scale.x - renderer_.frame.x) * zoom,
              (gesture.GetCentre().y * scale.y - renderer_.frame.y) * zoom};
  Vec2 half{sticker_->size.x * scale.x * gesture.GetScale().x * zoom / 2,
            sticker_->size.y * scale.y * gesture.GetScale().y * zoom / 2};
  const bool oneToOne = gesture.IsPixelAligned() && std::abs(2 * half.x - image.width) < 0.1f;
  if (oneToOne) {  // pixel on pixel, so that moving it costs no sharpness
    half = {image.width / 2.0f, image.height / 2.0f};
    centre = {std::round(centre.x - half.x) + half.x, std::round(centre.y - half.y) + half.y};
  }

  destination.BindFramebuffer();
  draw.projection = Matrix::Points(destination.width(), destination.height());
  draw.modelView = {};
  draw.UseProgram(ShaderProgram::Get("basicShader"));
  draw.BlendFunc(GL_ONE, blendDestination);
  draw.Color(1, 1, 1, 1);
  sticker_->texture->BindAtScale(2 * half.x / image.width);
  if (oneToOne) draw.SetFilter(GL_NEAREST);
  std::array<Vec2, 4> corners, texture{{{0, 0}, {0, 1}, {1, 0}, {1, 1}}};  // the first row lies on top
  for (int i = 0; i < 4; ++i) {
    const Vec2 offset{(texture[i].x * 2 - 1) * half.x, (texture[i].y * 2 - 1) * half.y};
    corners[i] = centre + Turned(offset, gesture.GetRotation());
  }
  draw.VertexPointer(corners.data(), sizeof(Vec2));
  draw.TexCoordPointer(texture.data(), sizeof(Vec2));
  draw.DrawArrays(GL_TRIANGLE_STRIP, 0, 4);
}

void StickerHolder::MoveOutline() {
  if (sticker_) antPhase_ += sticker_->outlineSpeed;
}

void StickerHolder::DrawOutline() const {
  if (!sticker_ || !sticker_->gesture.IsOutlineVisible()) return;
  const Vec2 half = sticker_->size * 0.5f;
  const std::vector<Path> frame{{{-half.x, -half.y}, {half.x, -half.y}, half, {-half.x, half.y}, {-half.x, -half.y}}};
  for (Path path : sticker_->outlines.empty() ? frame : sticker_->outlines) {
    for (Vec2& point : path) point = sticker_->ToView(point);
    DrawMarchingAnts(renderer_, path, antPhase_);
  }
}

}  // namespace engine
