#pragma once
// Several layers as one picture, so that drawing them again costs as much as drawing one. Its tiles are there as far as
// somebody has drawn them since a layer changed.

#include <memory>
#include <vector>

#include "engine/layers/layer.h"

namespace engine {

// Small enough that a stroke which enters a new tile isn't held up.
constexpr int kTile = 64;  // pixels

class JoinedLayers {
 public:
  struct Member {
    const Layer* layer;
    bool hidden, clear;  // a hidden background is seen as a checker, or not at all
    int compositingMode;
    float opacity;
    bool operator==(const Member&) const = default;
  };
  // Other layers than before, or another look of one, make a new picture. Joining fewer than two saves nothing.
  void Choose(std::vector<Member> members, int width, int height);
  bool IsUseful() const { return members_.size() > 1; }

  // Boxes are in pixels of the canvas; a negative size is all of it.
  bool Has(DrawState::Box box) const { return FirstMissing(box).width == 0; }
  DrawState::Box FirstMissing(DrawState::Box box) const;  // of its rows of tiles, from the bottom
  DrawState::Box WholeTiles(DrawState::Box box) const;
  bool MakePicture();                     // a frame's share, ahead of its first use; whether there was one
  const Layer& Picture();                 // to read where it is there, and to draw the rest
  void Drawn(DrawState::Box wholeTiles);  // it is there now
  void Changed(const Layer* layer, DrawState::Box box);  // pixels of that layer, or of any for none
  void Free();

 private:
  struct Tiles {
    int left, bottom, right, top;
  };
  Tiles TilesOf(DrawState::Box box) const;
  void Mark(Tiles tiles, bool there);

  std::vector<Member> members_;
  int width_ = 0, height_ = 0, columns_ = 0;
  std::vector<bool> there_;  // by tile, row after row
  std::unique_ptr<Layer> picture_;
};

}  // namespace engine
