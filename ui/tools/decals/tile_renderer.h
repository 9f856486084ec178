#pragma once
// Draws the pictures of tiles on workers. The tiles of one pass change together, when the last one is done.

#include <map>

#include "kit/controls/control.h"

class TileRenderer : public Object {
 public:
  using Draw = std::function<QImage(QSize pixels)>;  // holds values only

  // A request joins the running pass, and replaces an older one for the same tile.
  void render(Button& tile, Draw draw);
  Signal<bool> busyChanged;

 private:
  struct Request {
    Weak<Button> tile;
    int number = 0;
    Image image;
  };
  void arrived(const Button* tile, int number, const Image& image);

  std::map<const Button*, Request> requests_;
  int count_ = 0, running_ = 0;
};
