#pragma once
// Pictures in and out, the paper, and the two pictures around the layers. Row orders are told in engine.h.

#include <memory>
#include <string>

#include "engine/host.h"
#include "engine/layers/layer.h"

namespace engine {

class DrawingRenderer;

struct Paper {
  std::string picture, grain, grey;  // files: what is seen, what brushes feel in mode 0 and in modes 1 to 3
  Rgba color{1, 1, 1, 1};
};

// Whether there are bytes enough for a picture of this size. A host's pictures have no headers that would tell.
bool IsPicture(const Bytes& rgba, int width, int height);

class PixelExchange {
 public:
  explicit PixelExchange(DrawingRenderer& renderer) : renderer_(renderer) {}

  // All of these run inside a frame.
  void SetLayerBaseRawData(int layer, const Bytes& rgba, const HostHandler& handler);
  void SetLayerPicture(int layer, Layer& picture);
  void SetLayerBasePNG(int layer, const Bytes& png, const HostHandler& handler);
  void BlendLayerWithRawData(int layer, const Bytes& rgba, int mode, int blendDst, bool linear, int width, int height);
  void SetRenderLayerWithRawData(const Bytes& rgba, bool alphaLocked, const HostHandler& handler, int width,
                                 int height);
  void DropRenderLayer();  // unless it was laid down
  void GetLayerCurrentRawData(int layer, const HostHandler& handler, int width, int height, bool withStroke);
  // Adds some of its rows: whether it has any, and the canvas's size.
  bool ReadLayerRows(int layer, int first, int count, std::vector<std::uint8_t>& rgba) const;
  void GetPreviewRawData(const HostHandler& handler, int width, int height, bool checker);
  std::array<std::uint8_t, 4> ColorAt(Vec2 canvasPoint) const;
  bool IsPainted(Vec2 canvasPoint) const;  // whether anything is seen there but the sheet
  void SetPaper(const Paper& paper, const HostHandler& handler, bool recordUndo);
  void SetBackgroundTexture(const Bytes& rgba, int width, int height);
  void SetCheckerTexture(const Bytes& rgba, int width, int height);

  const Paper& GetPaper() const { return paper_; }
  void ExchangePaper(Paper& other);  // undo of a paper: the layer's pixels are restored apart from it
  // The host paints the drawing layer itself: the target isn't chosen anew until the stroke is laid down.
  bool isRenderLayer = false;

  bool DrawBackground() const;                 // into the view, behind the canvas; whether there is one
  void DrawChecker(Layer& destination) const;  // in place of a hidden background
  void Reset();

 private:
  void Replace(int index, const Image* image);  // of the layer's pixels; without an image they are cleared

  DrawingRenderer& renderer_;
  Paper paper_;
  TexturePtr background_, checker_;
};

}  // namespace engine
