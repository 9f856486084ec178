#include "ui/canvas/stickers/sticker_geometry.h"

#include <QRectF>
#include <algorithm>

namespace {
constexpr double kSmallest = 64, kLargest = 1024;
constexpr QRectF kOnTablet{QPointF(108, 72), QPointF(992, 596)}, kOnPhone{QPointF(32, 72), QPointF(288, 336)};
}  // namespace

QSizeF limitedStickerSize(QSizeF size) {
  if (size.isEmpty()) return {kSmallest, kSmallest};
  const auto [shorter, longer] = std::minmax({size.width(), size.height()});
  if (shorter < kSmallest) return size * (kSmallest / shorter);
  return longer > kLargest ? size * (kLargest / longer) : size;
}

QPointF clampedButtonCenter(QPointF center, bool phone) {
  const QRectF room = phone ? kOnPhone : kOnTablet;
  return {std::clamp(center.x(), room.left(), room.right()), std::clamp(center.y(), room.top(), room.bottom())};
}
