#include "document/picture_bounds.h"

bool isPictureSizeAllowed(qint64 width, qint64 height) {
  return width > 0 && height > 0 && width <= kLongestPictureSide && height <= kLongestPictureSide &&
         width * height <= kMostPicturePixels;
}
