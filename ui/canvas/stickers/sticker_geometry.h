#pragma once
// Rules for the size of a sticker view and the place of its buttons. Points.

#include <QPointF>
#include <QSizeF>

// The shorter side is at least 64, or else the longer one at most 1024. The shape stays.
QSizeF limitedStickerSize(QSizeF size);
// Where the first button stands, clear of the screen's own controls.
QPointF clampedButtonCenter(QPointF center, bool phone);
