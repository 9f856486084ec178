#pragma once
// A narrow strip at the right edge of the screen, from which a swipe pulls the layers panel in. No stroke can begin on
// it, so it is only there for those who ask for it.

#include "kit/view.h"

class LayersSwipe : public View {
 public:
  LayersSwipe(QRectF screen, std::function<void()> openLayers);
};
