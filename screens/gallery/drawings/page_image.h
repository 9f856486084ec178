#pragma once
#include "kit/paint/image.h"

Image plusImage();  // nothing, in the shape of a sheet: the tile that carries the plus draws its outline
Image newImage();   // a blank sheet of the paper that new drawings start with, as it grows to the canvas
