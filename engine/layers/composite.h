#pragma once
// The picture of all layers. They are blended bottom up, each with what lies below it as backdrop, going back and forth
// between two layers of this file.
//
// Mostly one layer changes many times in a row: under strokes, their undo, a slider. So those below it are kept as one
// picture, and those above it as another, as far up as they simply lie over the rest.

#include <memory>
#include <vector>

#include "engine/layers/halved_pictures.h"
#include "engine/layers/joined_layers.h"
#include "engine/layers/layer.h"

namespace engine {

class DrawingRenderer;

class Composite {
 public:
  explicit Composite(DrawingRenderer& renderer) : renderer_(renderer) {}

  void Create(int width, int height);
  void Reset();
  // Boxes are in pixels of the canvas; a negative size is all of it. Without `checker` a hidden background is clear.
  void Draw(DrawState::Box box, bool checker = true);
  int DrawRows(int first);  // a frame's share of them, from the bottom; how many
  const Layer& Picture() const { return *pictures_[1]; }
  const Layer& PictureAt(float scale) { return halved_.At(scale, Picture()); }  // to be shown as much smaller
  const Layer& LastPictureAt(float scale) const { return halved_.LastAt(scale, Picture()); }  // draws nothing

  // The picture at half its size, for previews; only where its sides are even. Its first row is on top. A large one can
  // be read in parts ahead of that, a frame's share at a time: whether some of it is missing still.
  bool HasHalf(int width, int height) const;
  bool ReadNextOfHalf();
  std::vector<std::uint8_t> TakeHalf();

  // Pixels of this layer have changed, or of any for none.
  void Changed(const Layer* layer, DrawState::Box box);
  void ExpectChangesOf(const Layer* layer) { changing_ = layer; }  // none: the one that is painted on
  void Forget(const Layer* gone);

  bool MakeNextPicture();  // of those that the next Draw() needs; whether one was missing
  bool MakeBackdrop() const { return pictures_[0]->MakeSurface(); }  // the same for layers that need one
  bool HasBackdrop() const { return pictures_[0]->HasSurface(); }
  bool JoinNextLayers();          // ahead of the next change, a frame's share; whether some were missing
  void AllowJoining(bool allow);  // it takes memory for two layers

 private:
  struct Part {
    int index;
    Layer* layer;
    bool floats;  // something lies over it that isn't in it yet
    bool onTop;   // it is simply drawn over the others; else it needs their picture as backdrop, and draws the next one
  };
  using Parts = std::vector<Part>;
  struct Plan {
    Parts below, changing, above;
  };
  Plan MakePlan() const;
  void ChooseJoined(const Plan& plan, bool checker);
  void DrawAll(DrawState::Box box, bool checker);
  void DrawPart(const Part& part, Layer& target, const Layer* below, bool checker);
  void DrawStickerOf(const Layer& layer, Layer& target, const Layer* below);
  void JoinAbove(const Parts& parts);

  DrawingRenderer& renderer_;
  std::unique_ptr<Layer> pictures_[2];  // the second is the finished one, and mostly the only one that is used
  HalvedPictures halved_;
  std::vector<std::uint8_t> half_;  // rows that have been read
  JoinedLayers below_, above_;
  const Layer* changing_ = nullptr;  // only compared: it may be gone
  bool mayJoin_ = true;
};

}  // namespace engine
