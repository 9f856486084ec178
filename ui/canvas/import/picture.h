#pragma once
// A picture that is about to be placed. It brings smaller copies of itself, so that a photograph of any size follows
// the finger. A value: workers make it.

#include <QImage>
#include <QList>
#include <QString>

class ScalablePicture {
 public:
  ScalablePicture() = default;
  explicit ScalablePicture(const QImage& pixels);

  bool isNull() const { return sizes_.isEmpty(); }
  QImage pixels() const { return sizes_.value(0); }  // premultiplied
  QSize size() const { return pixels().size(); }
  QImage atLeast(double width) const;  // the smallest copy that has that many pixels across

 private:
  QList<QImage> sizes_;  // each half of the one before
};

struct PictureFile {
  enum Problem { None, Unreadable, TooLarge };
  ScalablePicture picture;  // upright, however the camera was held
  Problem problem = None;
};
[[nodiscard]] PictureFile readPicture(const QString& path);

// White paper becomes transparent, and so does whatever isn't opaque. A model is also turned into light greys, to be
// drawn over.
QImage cleanWhiteOnImage(const QImage& image, bool forModel);

// The shape of a mask in a colour.
QImage maskFilledWithColor(const QImage& mask, const QColor& color);
