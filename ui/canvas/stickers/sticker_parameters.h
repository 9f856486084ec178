#pragma once
// What a box tells about one of its stickers.

#include <QFileInfo>
#include <QString>

struct DrawingPimmStickerParameters {
  QString imageName;      // a file of the bundle
  QString menuImageName;  // stands for it in a menu; may be empty
  bool isColorDependant = false;
  bool isAlphaActive = false;  // it can be taken anywhere in its bounds, also where it is transparent
  bool isSymmetry = false;     // it has a mirrored variant
  bool isPuppet = false;
  bool widthClamped = false;

  static DrawingPimmStickerParameters symmetricParametersFrom(const DrawingPimmStickerParameters& other) {
    const QString extension = QFileInfo(other.imageName).suffix();
    const QString bare = other.imageName.chopped(extension.isEmpty() ? 0 : extension.size() + 1);
    return {.imageName = bare + "~sym." + extension,
            .isAlphaActive = other.isAlphaActive,
            .isSymmetry = other.isSymmetry,
            .widthClamped = other.widthClamped};
  }
};
