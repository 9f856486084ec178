#pragma once
#include "kit/image.h"

// A blank sheet of the paper that new drawings start with: with a plus sign for the sheet of drawings, and plain, as it
// looks when it grows to the canvas.
Image plusImage();
Image newImage();
QColor inkOnNewPage();  // for signs that can be seen on it
