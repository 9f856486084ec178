#include "ui/tools/decals/tile_renderer.h"

#include "services/app.h"

void TileRenderer::render(Button& tile, Draw draw) {
  const int number = ++count_;
  requests_[&tile] = {&tile, number, {}};
  if (running_++ == 0) busyChanged(true);
  const double scale = app().device.scale;
  const auto pixels = std::make_shared<QImage>();
  loop().work(
      Priority::High,
      [pixels, draw = std::move(draw), size = (tile.bounds().size() * scale).toSize()] { *pixels = draw(size); },
      [self = Weak<TileRenderer>(this), key = &tile, number, pixels, scale] {
        if (self) self->arrived(key, number, {*pixels, scale});
      });
}

void TileRenderer::arrived(const Button* tile, int number, const Image& image) {
  if (Request& request = requests_.at(tile); request.number == number) request.image = image;
  if (--running_ > 0) return;
  for (const auto& [key, request] : std::exchange(requests_, {}))
    if (request.tile)
      for (int state : {Control::Normal, Control::Highlighted}) request.tile->setBackgroundImage(request.image, state);
  busyChanged(false);
}
