#pragma once
#include "kit/paint/image.h"

// A blank sheet of the paper that new drawings start with: small, for the tile that carries the plus, and as it
// looks when it grows to the canvas.
Image plusImage();
Image newImage();
QColor inkOnNewPage();  // for signs that can be seen on it
