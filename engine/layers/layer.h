#pragma once
// A drawing surface and how it is composited: the document's layers, and those that strokes are painted into.
//
// Layers blend in the shader, not through GL's blending: drawn with an auxiliary layer (the backdrop), a layer gives
// the finished picture of both. Surfaces are premultiplied; texture row 0 is the canvas's bottom row.

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "engine/blend_mode.h"
#include "engine/gl/gl.h"
#include "engine/gl/texture.h"

namespace engine {

class Layer;

// Compositing modes are numbers, as in files: those of BlendMode, of which the engine itself sets the first four, and
// some that only strokes have.
enum CompositingMode {
  Normal = int(BlendMode::Normal),
  Multiply = int(BlendMode::Multiply),
  Screen = int(BlendMode::Screen),
  Lighten = int(BlendMode::Lighten),
  Auto = 5,  // as the colour needs it: see InkMode()
  Erase = 24,
  Maximum = 25,  // overlays only: the larger value of each channel
  NoOverlay = 26,
};

struct Rgba {
  float r = 0, g = 0, b = 0, a = 0;
  friend bool operator==(const Rgba&, const Rgba&) = default;
};

using Corners = std::array<Vec2, 4>;  // of a triangle strip: bottom left, bottom right, top left, top right

// A repeating picture. Offset and tile are canvas pixels.
struct Tile {
  float x = 0, y = 0, width = 0, height = 0;
  void MoveAnywhere(std::mt19937& random);  // to a place within itself, so that no two fillings look alike
  Corners TextureCoordinates(const Rect& area, float rotation = 0) const;
};

struct Grain {
  std::string name;
  TexturePtr texture;
  Tile tile;
  float factor = 0, gamma = 1, rotation = 0;
  int mode = 0;  // 0 thins the paint; 1 overlay, 2 hard light, 3 and 4 soft light, 5 multiply change its colour
  bool IsActive() const { return texture && factor > 0; }
};

// How a layer is laid over what lies below it. Each has a look of its own, and may be drawn with another.
struct LayerLook {
  const Layer* backdrop = nullptr;  // its pixels alone count; none: nothing lies below
  int compositingMode = Normal;
  float opacity = 1;
  GLenum blendSource = GL_ONE, blendDestination = GL_ZERO;  // with what is in the framebuffer already
};

class Layer {
 public:
  enum class Depth { Bytes, HalfFloat };  // half float for piled-up paint, where the GPU can draw into it
  enum class Side { Instead, Below };     // where a filling goes: in place of the pixels, or under them

  Layer(int width, int height, Rgba clearColor = {}, Depth = Depth::Bytes);  // not cleared
  // An empty layer that takes no memory until something is drawn into it or read from it.
  struct OnDemand {};
  Layer(OnDemand, int width, int height, Depth = Depth::Bytes);
  Layer(const Image&, Rgba clearColor = {});  // RGBA; the image's first row is row 0
  // Null when it can't be read.
  static std::unique_ptr<Layer> NewFromTextureFile(const std::string& name, float aspect);
  ~Layer();

  int width() const { return width_; }
  int height() const { return height_; }
  Rect rect() const { return {0, 0, float(width()), float(height())}; }
  Depth depth() const { return depth_; }
  const Texture& surface() const;
  GLuint framebuffer() const;
  bool HasSurface() const { return surface_ != nullptr; }
  bool MakeSurface() const;  // ahead of its first use, or before textures are bound for a draw; whether it was missing
  bool MakeRowsBeside() const;  // the same for what others need to be laid onto it

  void BindFramebuffer() const;
  // Clearing and filling keep to the scissor.
  void Clear();     // to the paper or the clear colour; the layer counts as empty then
  void ClearAll();  // and its alpha layer
  // Draws over the whole surface. Without a texture only the colour; else the texture, repeated, times the colour.
  void Fill(const Texture* texture, Rgba color, Tile tile, Side = Side::Instead) const;
  void FillWithPaperOf(const Layer& sheet, Side side = Side::Instead) const;  // scaled as the sheet is

  // RGBA bytes; y counts from the canvas's bottom, row 0 lowest. Any depth.
  std::vector<std::uint8_t> ReadPixels(int x, int y, int width, int height) const;
  void ReadPixels(int x, int y, int width, int height, std::uint8_t* rgba) const;
  std::vector<std::uint8_t> ReadPixels() const { return ReadPixels(0, 0, width(), height()); }
  std::vector<std::uint8_t> ReadPicture() const;  // all of it, first row on top
  // Adds some of its rows, counted from the top.
  void ReadPictureRows(int first, int count, std::vector<std::uint8_t>& rgba) const;
  void WritePixels(int x, int y, int width, int height, const std::uint8_t* rgba);
  // White where a mask of this size has 255, clear where it has 0. Row 0 lowest.
  void WriteMask(const std::vector<std::uint8_t>& mask) { WriteMaskRows(mask, 0, height()); }
  void WriteMaskRows(const std::vector<std::uint8_t>& mask, int first, int count);
  std::function<void(int first, int count, std::uint8_t* rgba)> RowReader() const;  // while the layer lives
  // Some rows of a picture as wide as the layer, counted from the top. `rgba` begins with the picture's first.
  void WritePictureRows(const std::uint8_t* rgba, int first, int count);
  void TakeSurface(Layer& other);  // which is as large and as deep, and transparent afterwards
  // The same without rounding, for undo: as many bytes as the depth needs.
  std::size_t StoredSize(DrawState::Box box) const;
  void ReadStored(DrawState::Box box, std::uint8_t* pixels) const;
  void WriteStored(DrawState::Box box, const std::uint8_t* pixels);

  // Takes the source's pixels over, scaled to this layer; its opacity and blending don't count.
  void CopyPixels(const Layer& source, bool flipVertically = false);
  // Removes paint where the mask is opaque; with a paper, puts the paper back there.
  // `topRowFirst`: the mask's row 0 is the canvas's top row.
  void EraseThroughMask(const Texture& mask, GLenum sourceFactor, bool topRowFirst);
  // What lies below the mask. Row 0 is the top row, of the mask and of the copy.
  std::unique_ptr<Layer> NewMaskedCopy(const Texture& mask) const;

  // Draws the layer into the bound framebuffer. `view` spans that framebuffer, `destination` is where the layer goes;
  // y grows downward, a negative size mirrors. Also right when that framebuffer is the auxiliary layer's own.
  void Draw(bool linear, const Rect& view, const Rect& destination) const { Draw(look_, linear, view, destination); }
  void Draw() const { Draw(false, rect(), rect()); }
  void Draw(const LayerLook& look, bool linear, const Rect& view, const Rect& destination) const;
  void DrawInto(const Layer& target, const LayerLook& look) const;  // all of it, scaled where their sizes differ
  void DrawWithoutAlphaLayer(const LayerLook& look, const Rect& view);

  // --- How it is composited. The program follows from these at the next draw.
  LayerLook LookOver(const Layer* backdrop) const;  // its own, but there
  void SetCompositingMode(int mode) { look_.compositingMode = mode; }
  int GetCompositingMode() const { return look_.compositingMode; }
  void SetOpacity(float opacity) { look_.opacity = opacity; }
  float GetOpacity() const { return look_.opacity; }
  void SetColorMultiplier(float r, float g, float b) { multiplier_ = {r, g, b, 1}; }
  void SetBlendFactors(GLenum source, GLenum destination) {
    look_.blendSource = source, look_.blendDestination = destination;
  }
  void SetHidden(bool hidden) { hidden_ = hidden; }
  bool IsHidden() const { return hidden_; }
  void SetEmpty(bool empty) { empty_ = empty; }  // whether nothing was drawn since it was cleared
  bool IsEmpty() const { return empty_; }
  bool IsBlank() const { return empty_ && !paper_.texture && clearColor_.a == 0; }  // an empty sheet of paper isn't
  void SetAlphaLocked(bool locked) { alphaLocked_ = locked; }                       // the user's lock
  bool IsAlphaLocked() const { return alphaLocked_; }
  void SetCompositeAlphaLocked(bool locked) { compositeAlphaLocked_ = locked; }  // the backdrop's alpha stays
  bool IsCompositeAlphaLocked() const { return compositeAlphaLocked_; }
  void SetWet(bool wet) { wet_ = wet; }
  bool IsWet() const { return wet_; }
  void SetEraser(bool eraser) { eraser_ = eraser; }
  bool Erases() const { return eraser_ || GetCompositingMode() == Erase; }
  void SetClearColor(Rgba color) { clearColor_ = color; }
  Rgba GetClearColor() const { return clearColor_; }

  void SetAuxiliaryLayer(const Layer* backdrop) { look_.backdrop = backdrop; }
  const Layer* GetAuxiliaryLayer() const { return look_.backdrop; }

  // How the alpha layer (the stroke's second shape) shapes the paint. Ignored without an auxiliary layer.
  void SetAlphaMode(int mode, Layer* alphaLayer);
  int GetAlphaMode() const { return alphaMode_; }
  Layer* GetAuxiliaryAlphaLayer() const { return alphaLayer_; }
  void SetAlphaModeLevel(float level) { alphaModeLevel_ = level; }
  float GetAlphaModeLevel() const { return alphaModeLevel_; }
  void SetAlphaModeWetOpacity(float opacity) { alphaModeWetOpacity_ = opacity; }
  float GetAlphaModeWetOpacity() const { return alphaModeWetOpacity_; }

  // Shown over the surface as if painted into it: the stroke's last stretch, which still changes.
  void SetOverlay(const Layer* overlay, int mode) { overlay_ = overlay, overlayMode_ = mode; }
  void SetOverlayOffset(Vec2 canvasPoints) { overlayOffset_ = canvasPoints; }

  Grain& grain(int slot) { return grains_[slot]; }
  void SetGrainTexture(int slot, const std::string& name);  // and its tile; the slot's other values stay
  bool HasActiveGrain() const;

  // The document's background has one. Shown when the layer is cleared.
  void SetPaperTexture(const std::string& name);  // empty: none
  const std::string& GetPaperTextureName() const { return paper_.name; }
  std::vector<std::uint8_t> ReadPaper(int x, int y) const;  // that pixel as it was before anybody painted on it

  // Regions that strokes stay inside of: one colour each.
  void SetMaskLayer(std::shared_ptr<const Layer> mask);
  const std::shared_ptr<const Layer>& GetMaskLayer() const { return mask_; }
  void SetMaskSampling(bool on);
  void SampleMaskColor(Vec2 canvasPixel);  // takes the region's colour there
  void ForgetMaskColor() { maskColor_ = {0, 0, 0, -1}; }
  // How much paint each pixel of such a surface may take, 0 to 255, row 0 lowest. Empty: all of it, anywhere.
  std::vector<std::uint8_t> ReadRegion(int width, int height) const;

  // Whether drawing it is more than copying its pixels.
  bool NeedsCompositing() const;
  void Forget(const Layer* gone);  // drops what it knows of that layer

 private:
  int RowsTogether() const;                       // that stay in the processor's cache while they are changed
  void Attach(const std::uint8_t* pixels) const;  // makes surface and framebuffer; without pixels they are undefined
  void ClearSurface() const;
  const ShaderProgram* SelectProgram(const LayerLook& look) const;
  void SetUniforms(const LayerLook& look) const;
  std::unique_ptr<Layer>& RowsBeside() const;  // all layers of its depth share them
  void DrawOntoBackdrop(const LayerLook& look, bool linear, const Rect& view, const Rect& destination) const;
  // Gives the program all pictures that it reads, and their coordinates, which must live until it draws.
  void BindTextures(const Layer* backdrop, GLenum filter, std::array<Corners, 4>& coordinates) const;
  void CopyPixelsFrom(const Layer& source, const Rect& destination);

  int width_, height_;
  Depth depth_;
  mutable std::unique_ptr<Texture> surface_;  // none yet: on demand
  mutable gl::Framebuffer framebuffer_;
  Rgba clearColor_;

  LayerLook look_;
  Rgba multiplier_{1, 1, 1, 1};
  bool hidden_ = false, empty_ = true, alphaLocked_ = false, compositeAlphaLocked_ = false, wet_ = false;
  bool eraser_ = false;

  int alphaMode_ = 0;
  Layer* alphaLayer_ = nullptr;
  float alphaModeLevel_ = 0, alphaModeWetOpacity_ = 0.5f;
  const Layer* overlay_ = nullptr;
  int overlayMode_ = 0;
  Vec2 overlayOffset_;

  std::array<Grain, 3> grains_;
  struct {
    std::string name;
    TexturePtr texture;
    Tile tile;
  } paper_;

  std::shared_ptr<const Layer> mask_;
  bool maskSampling_ = true;
  Rgba maskColor_{0, 0, 0, -1};  // alpha below 0: anywhere
};

// The program that layers of such a kind are drawn with. `defines` are lines for the preprocessor, and part of its key.
const ShaderProgram* LayerProgram_GetVariant(std::string_view program, int compositingMode, int overlayMode,
                                             int alphaOverlayMode, const std::string& defines = {});

}  // namespace engine
