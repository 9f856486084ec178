#include "services/logical_screen.h"

#include <algorithm>
#include <cmath>

#include "services/app.h"

namespace {
constexpr QSizeF kScene(1024, 768);
constexpr double kLongest = 2.4;  // sides to each other; a longer window shows its ground at both ends
}  // namespace

QSizeF sceneOf(const Device& device) { return device.isPhone() ? device.screen : device.screen.boundedTo(kScene); }

QSizeF screenInWindow(QSizeF scene, QSizeF window) {
  if (window.isEmpty()) return scene;
  const double shape = std::clamp(window.width() / window.height(), 1 / kLongest, kLongest);
  // Whole points: the canvas has whole pixels.
  return scene.expandedTo({std::round(scene.height() * shape), std::round(scene.width() / shape)});
}

double pixelsAPoint(QSizeF screen, QSizeF pixels) {
  return std::max(pixels.width() / screen.width(), pixels.height() / screen.height());
}

void LogicalScreen::takeShapeOf(QSizeF window) {
  if (std::exchange(window_, window) != window) windowChanged();
  Device& device = app().device;
  if (device.isPhone()) return;
  const QSizeF size = screenInWindow(sceneOf(device), window);
  if (std::exchange(device.screen, size) != size) changed();
}

LogicalScreen& logicalScreen() { return app().shared<LogicalScreen>(); }
