#pragma once
// A drawing's orientation in terms of views.

#include <QTransform>

#include "document/orientation.h"
#include "kit/paint/image.h"

QTransform transformForOrientation(Orientation orientation);
Orientation orientationForTransform(const QTransform& transform);  // of the nearest quarter turn
Image turned(const Image& image, Orientation orientation);
