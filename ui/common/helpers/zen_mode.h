#pragma once
// Zen mode is the drawing screen's: it rests while the gallery is on screen.

#include <functional>

#include "services/app.h"
#include "ui/common/button.h"

struct ZenMode {                            // app().shared<ZenMode>()
  std::function<bool()> isGalleryOnScreen;  // given by the drawing screen
};

inline bool isZenModeActive() {
  const auto& isGalleryOnScreen = app().shared<ZenMode>().isGalleryOnScreen;
  return DrawingPimmButton::isZenModeEnabled() && !(isGalleryOnScreen && isGalleryOnScreen());
}
