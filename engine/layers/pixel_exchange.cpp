#include "engine/layers/pixel_exchange.h"

#include <algorithm>
#include <cmath>

#include "engine/renderer.h"

namespace engine {

namespace {

Image ImageOf(const Bytes& rgba, int width, int height) {
  return {width, height, 4, {rgba->begin(), rgba->begin() + std::ptrdiff_t(4) * width * height}};
}

Bytes Pixels(const Layer& layer) { return makeBytes(layer.ReadPixels()); }

}  // namespace

bool IsPicture(const Bytes& rgba, int width, int height) {
  if (width <= 0 || height <= 0 || width > kLargestImage || height > kLargestImage) return false;
  if (rgba && rgba->size() >= std::size_t(4) * width * height) return true;
  Log("DRAWING_RENDERER", "A picture of %d x %d pixels has only %zu bytes.\n", width, height, rgba ? rgba->size() : 0);
  return false;
}

void PixelExchange::Replace(int index, const Image* image) {
  Layer* layer = renderer_.layers.GetLayer(index);
  if (!layer) return;
  renderer_.DamageEverything(layer);
  if (image) {
    layer->CopyPixels(Layer(*image), true);
    layer->SetEmpty(false);
  } else {
    layer->ClearAll();
  }
}

void PixelExchange::SetLayerBaseRawData(int index, const Bytes& rgba, const HostHandler& handler) {
  Layer* layer = renderer_.layers.GetLayer(index);
  if (layer && rgba && IsPicture(rgba, layer->width(), layer->height())) {
    layer->WritePictureRows(rgba->data(), 0, layer->height());
    layer->SetEmpty(false);
    renderer_.DamageEverything(layer);
  } else if (!rgba) {
    Replace(index, nullptr);
  }
  Notify(handler, "onLayerBaseRawDataSet", "(I)V", {std::int32_t(index)});
}

void PixelExchange::SetLayerPicture(int index, Layer& picture) {
  Layer* layer = renderer_.layers.GetLayer(index);
  if (!layer || layer->width() != picture.width() || layer->height() != picture.height()) return;
  layer->TakeSurface(picture);
  layer->SetEmpty(false);
  renderer_.DamageEverything(layer);
}

void PixelExchange::SetLayerBasePNG(int index, const Bytes& png, const HostHandler& handler) {
  auto image = png ? Png_Decode(*png) : std::nullopt;
  if (image) image->ExpandToRGBA();
  if (png && !image) Log("DRAWING_RENDERER", "The picture of layer %d can't be read; the layer stays empty.\n", index);
  Replace(index, image ? &*image : nullptr);
  Notify(handler, "onLayerBasePNGSet", "(I)V", {std::int32_t(index)});
}

void PixelExchange::BlendLayerWithRawData(int index, const Bytes& rgba, int mode, int blendDst, bool linear, int width,
                                          int height) {
  auto& r = renderer_;
  r.layers.Settle();
  Layer* target = r.layers.GetLayer(index);
  if (width == 0) width = r.canvasWidth;
  if (height == 0) height = r.canvasHeight;
  if (target && rgba && IsPicture(rgba, width, height)) {
    r.dirty = {};
    r.layers.StackLayer(index);

    Layer source(ImageOf(rgba, width, height));
    source.SetBlendFactors(GL_ONE, GLenum(blendDst));
    const Rect upright{0, float(height), float(width), -float(height)};  // its first row is the top one
    if (mode == Normal) {
      target->BindFramebuffer();
      source.Draw(linear, target->rect(), upright);
    } else {
      Layer placed(target->width(), target->height());
      placed.Clear();
      placed.BindFramebuffer();
      source.Draw(linear, placed.rect(), upright);
      placed.DrawInto(*target, {.backdrop = target, .compositingMode = mode});
    }
    target->SetEmpty(false);
    r.DamageEverything(target);
  }
  r.ResetColorMap();
}

void PixelExchange::SetRenderLayerWithRawData(const Bytes& rgba, bool alphaLocked, const HostHandler& handler,
                                              int width, int height) {
  auto& r = renderer_;
  Layer* current = r.layers.GetCurrentLayer();
  if (!current) return;
  const bool scaled = width != 0 && height != 0;
  if (!scaled) width = r.canvasWidth, height = r.canvasHeight;
  if (rgba && !IsPicture(rgba, width, height)) return;
  r.layers.Settle();
  Layer& drawing = *r.drawingLayer;
  isRenderLayer = false;  // what was painted before is painted over
  r.preset.ConfigureDrawingLayer();
  drawing.SetAuxiliaryLayer(current);
  drawing.SetAlphaMode(0, nullptr);
  drawing.SetEraser(false);
  // What is placed never erases.
  if (r.preset.GetEraseMode()) drawing.SetCompositingMode(r.preset.GetStrokeCompositingMode());
  drawing.SetWet(false);
  drawing.ForgetMaskColor();  // the region was that of the last stroke
  drawing.SetCompositeAlphaLocked(alphaLocked);
  drawing.SetColorMultiplier(1, 1, 1);
  r.dirty = {};
  r.targetLayer = &drawing;
  r.DamageLook();
  isRenderLayer = true;

  if (rgba) {
    if (scaled)
      drawing.CopyPixels(Layer(ImageOf(rgba, width, height)));
    else
      drawing.WritePixels(0, 0, width, height, rgba->data());
    drawing.SetEmpty(false);
  } else if (handler) {
    drawing.BindFramebuffer();
    Notify(handler, "onRender", "(III)V",
           {std::int32_t(drawing.surface().name()), std::int32_t(drawing.framebuffer()),
            std::int32_t(current->surface().name())});
    draw.Forget();  // the host has used the context
    drawing.SetEmpty(false);
  }
}

void PixelExchange::DropRenderLayer() {
  if (!std::exchange(isRenderLayer, false)) return;
  renderer_.drawingLayer->Clear();
  renderer_.preset.ConfigureDrawingLayer();
  renderer_.DamageLook();
}

void PixelExchange::GetLayerCurrentRawData(int index, const HostHandler& handler, int width, int height,
                                           bool withStroke) {
  constexpr auto method = "onLayerRawDataReady", signature = "(I[B)V";
  if (!Responds(handler, method, signature)) {
    Notify(handler, method, signature);  // which says so in the log
    return;
  }
  auto& r = renderer_;
  Bytes pixels;
  if (Layer* layer = r.layers.GetLayer(index)) {
    if (width <= 0) width = layer->width();
    if (height <= 0) height = layer->height();
    width = std::min(width, kLargestImage), height = std::min(height, kLargestImage);
    const bool wet = withStroke && r.wetPaint.IsStrokeWet() && index == r.wetPaint.state().layer;
    if (index == 0 || wet || !layer->IsBlank()) {
      std::unique_ptr<Layer> withPaint;
      if (wet) {
        withPaint = std::make_unique<Layer>(layer->width(), layer->height());
        r.wetPaint.DrawFloating(*layer, *withPaint);
      }
      const Layer& source = withPaint ? *withPaint : *layer;
      if (width == source.width() && height == source.height()) {  // as a save asks: the quick way
        pixels = makeBytes(source.ReadPicture());
      } else {
        Layer copy(width, height);
        copy.CopyPixels(source, true);
        pixels = Pixels(copy);
      }
    }
  }
  Notify(handler, method, signature, {std::int32_t(index), pixels});
}

bool PixelExchange::ReadLayerRows(int index, int first, int count, std::vector<std::uint8_t>& rgba) const {
  const Layer* layer = renderer_.layers.GetLayer(index);
  if (!layer || (index > 0 && layer->IsBlank())) return false;
  if (layer->width() != renderer_.canvasWidth || layer->height() != renderer_.canvasHeight) return false;
  if (first < 0 || count <= 0 || count > layer->height() - first) return false;
  layer->ReadPictureRows(first, count, rgba);
  return true;
}

void PixelExchange::GetPreviewRawData(const HostHandler& handler, int width, int height, bool checker) {
  constexpr auto method = "onPreviewRawDataReady", signature = "([B)V";
  if (!Responds(handler, method, signature)) {
    Notify(handler, method, signature);
    return;
  }
  auto& r = renderer_;
  if (width <= 0) width = r.canvasWidth;
  if (height <= 0) height = r.canvasHeight;
  // Blended in full size as the frame does it, then scaled: so the preview looks like the drawing.
  const Layer& picture = r.CompositeDocument(checker);
  if (r.composite.HasHalf(width, height)) {  // as a save asks
    Notify(handler, method, signature, {makeBytes(r.composite.TakeHalf())});
    return;
  }
  Layer preview(std::min(width, kLargestImage), std::min(height, kLargestImage));
  preview.CopyPixels(picture, true);
  Notify(handler, method, signature, {Pixels(preview)});
}

// The mean of what a point of the screen shows: of a large sheet that is shown small, more than one pixel.
std::array<std::uint8_t, 4> PixelExchange::ColorAt(Vec2 point) const {
  auto& r = renderer_;
  if (!r.HasSurface()) return {};
  const int side = std::max(1, int(std::lround(r.contentScale.x * float(r.canvasWidth) / r.frame.width)));
  const auto first = [side](float middle, int length) {
    return std::clamp(int(std::floor(middle - float(side - 1) / 2)), 0, std::max(0, length - side));
  };
  const int x = first(point.x * r.contentScale.x, r.canvasWidth);
  const int y = first(point.y * r.contentScale.y, r.canvasHeight);  // from the top
  const int width = std::min(side, r.canvasWidth), height = std::min(side, r.canvasHeight);
  const auto seen = r.CompositeDocument(true).ReadPixels(x, r.canvasHeight - y - height, width, height);
  std::array<int, 4> sum{};
  for (std::size_t i = 0; i < seen.size(); ++i) sum[i % 4] += seen[i];
  std::array<std::uint8_t, 4> mean;
  std::ranges::transform(sum, mean.begin(), [=](int all) { return std::uint8_t(all / (width * height)); });
  return mean;
}

bool PixelExchange::IsPainted(Vec2 point) const {
  constexpr int kRounding = 2;
  auto& r = renderer_;
  const int x = int(std::floor(point.x * r.contentScale.x));
  const int y = r.canvasHeight - 1 - int(std::floor(point.y * r.contentScale.y));
  if (!r.HasSurface() || x < 0 || y < 0 || x >= r.canvasWidth || y >= r.canvasHeight) return false;
  const Layer& picture = r.CompositeDocument(true);
  const Layer& sheet = *r.layers.GetLayer(0);
  const DrawState::Box pixel{x, y, 1, 1};
  if (sheet.IsHidden()) r.composite.Draw(pixel, false);  // white paint may look like the checker
  const auto seen = picture.ReadPixels(x, y, 1, 1);
  if (sheet.IsHidden()) {
    r.composite.Draw(pixel, true);
    return seen[3] > 0;
  }
  return !std::ranges::equal(seen, sheet.ReadPaper(x, y), [](int a, int b) { return std::abs(a - b) <= kRounding; });
}

// --- Paper -------------------------------------------------------------------------------------------------------

void PixelExchange::SetPaper(const Paper& paper, const HostHandler& handler, bool recordUndo) {
  auto& r = renderer_;
  Layer* background = r.layers.GetLayer(0);
  if (background) {
    r.layers.Settle();
    if (recordUndo) {
      r.dirty = {};
      UndoGroup group(r.undo);
      r.layers.StackLayer(0);
      auto other = std::make_shared<Paper>(paper);
      const auto exchange = [this, other] { ExchangePaper(*other); };
      r.undo.Push(UndoRecord(UndoRecord::Paper).Name(), [&] {
        exchange();
        return UndoActions{exchange, exchange};
      });
    } else {
      Paper other = paper;
      ExchangePaper(other);
    }
    background->ClearAll();
  }
  Notify(handler, "onPaperSet", "()V");
}

void PixelExchange::ExchangePaper(Paper& other) {
  std::swap(paper_, other);
  if (Layer* background = renderer_.layers.GetLayer(0)) {
    background->SetClearColor(paper_.color);
    background->SetPaperTexture(paper_.picture);
  }
  renderer_.preset.PaperChanged();
  renderer_.DamageEverything();
}

// --- Around the layers -------------------------------------------------------------------------------------------

void PixelExchange::SetBackgroundTexture(const Bytes& rgba, int width, int height) {
  background_ = rgba && IsPicture(rgba, width, height) ? Texture::Create(ImageOf(rgba, width, height)) : nullptr;
  renderer_.DamageLook();
}

void PixelExchange::SetCheckerTexture(const Bytes& rgba, int width, int height) {
  checker_ =
      rgba && IsPicture(rgba, width, height) ? Texture::Create(ImageOf(rgba, width, height), Wrap::Repeat) : nullptr;
  renderer_.DamageEverything();
}

bool PixelExchange::DrawBackground() const {
  if (!background_) return false;
  const Rect view{0, 0, float(renderer_.viewWidth), float(renderer_.viewHeight)};
  background_->Draw(view, view, GL_LINEAR, GL_ONE_MINUS_SRC_ALPHA);  // the view stays opaque
  return true;
}

void PixelExchange::DrawChecker(Layer& destination) const {
  destination.Clear();
  if (!checker_) return;
  const Vec2 scale = renderer_.contentScale;
  destination.Fill(checker_.get(), {1, 1, 1, 1},
                   {0, 0, scale.x * float(checker_->width()) / 3, scale.y * float(checker_->height()) / 3});
}

void PixelExchange::Reset() {
  isRenderLayer = false;
  paper_ = {};
  background_ = checker_ = nullptr;
}

}  // namespace engine
