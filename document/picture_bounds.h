#pragma once
// Bounds for pictures from outside, checked before anything is allocated.

#include <QtGlobal>

constexpr int kLongestPictureSide = 16384;
constexpr qint64 kMostPicturePixels = 100'000'000;
bool isPictureSizeAllowed(qint64 width, qint64 height);
