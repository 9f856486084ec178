#pragma once
// The sheet in which the floating sticker or text gets another colour. The piece follows each touch; Cancel gives it
// back the colour that it had. The brush keeps its own.

#include "ui/canvas/import/image_import.h"
#include "ui/tools/colors/color_picker.h"

class PieceColor : public Object, public QuilloraColorPickerViewControllerDelegate {
 public:
  void open(QuilloraImageImportViewController& piece);
  bool takeBack();  // what was tried; false: it isn't open
  void close();     // with the colour that was accepted last

 private:
  using Picker = QuilloraColorPickerViewController;
  void colorPickerUpdatedWithColor(Picker&, const QColor& color, bool) override { piece_->setColor(color); }
  void colorPickerAcceptedWithColor(Picker&, const QColor& color) override { accepted_ = color; }
  void colorPickerWillDismiss(Picker&) override { close(); }

  Weak<QuilloraImageImportViewController> piece_;
  Ref<Picker> picker_;
  QColor accepted_;
};
