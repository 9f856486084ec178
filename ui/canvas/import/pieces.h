#pragma once
// The two things that float in the import overlay. Each draws itself on the screen and into the drawing, so that it is
// laid down where it was seen.

#include "kit/controls/fields.h"
#include "ui/canvas/import/picture.h"

class PicturePiece : public View {
 public:
  explicit PicturePiece(ScalablePicture picture);

  const ScalablePicture& picture() const { return picture_; }
  void setPicture(ScalablePicture picture);
  void drawRect(QPainter& painter) override;  // quickly
  void drawFinely(QPainter& painter) const;

 private:
  ScalablePicture picture_;
};

// One line, as large as its letters, around its centre.
class TextPiece : public TextField {
 public:
  TextPiece(const QString& fontName, double fontSize);

  QString fontName() const { return fontName_; }
  double fontSize() const { return fontSize_; }
  void setFontNamed(const QString& name, double size);
  void setColor(const QColor& color);
  void setWords(const QString& words);
  void edit();  // with all of it selected

  void drawRect(QPainter& painter) override;
  void drawLetters(QPainter& painter) const;  // without caret and selection
  bool textEvent(QEvent& event) override;

 private:
  void fitToText();

  QString fontName_, composing_;  // what an input method shows, but hasn't handed over yet
  double fontSize_ = 0;
  QFont font_;
  QColor color_ = Qt::black;
};
