#include "screens/drawing/controls/layers_swipe.h"

#include "kit/input/gesture.h"
#include "services/info_settings.h"

namespace {
constexpr double kWidth = 20;
}

LayersSwipe::LayersSwipe(QRectF screen, std::function<void()> openLayers)
    : View({screen.right() - kWidth, screen.top(), kWidth, screen.height()}) {
  setAutoresizingMask(FlexibleLeft | FlexibleHeight);
  auto swipe = make<Swipe>();
  swipe->direction = Swipe::Left;
  swipe->on(this, "open", [openLayers = std::move(openLayers)](Gesture&) { openLayers(); });
  addGestureRecognizer(swipe);
  QuilloraInfoSettings::changed().connect(
      this, "shown", [this](const auto&) { setHidden(!QuilloraInfoSettings::shared().swipeToDisplayLayers); });
}
