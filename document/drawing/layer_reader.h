#pragma once
// A save wants whole layers back from the graphics card, and a large one takes longer than a frame lasts. So they come
// in parts between frames, ahead of the turn in which the save takes everything: there only what has changed since is
// read.

#include <QSize>
#include <map>
#include <set>
#include <vector>

#include "engine/engine.h"

class LayerReader {
 public:
  // A frame's share of these layers, and of the drawing's preview. Whether more of them is missing.
  bool readNext(const std::set<int>& layers, QSize canvas);
  void layerChanged(int layer);
  Bytes take(int layer);  // none: it isn't there as a whole

 private:
  struct Copy {
    std::vector<std::uint8_t> rgba;  // the rows that have come
    int changes = 0;
    bool whole = false, later = false;
  };
  std::map<int, Copy> copies_;
};
