#pragma once
// The current colour at the foot of the tool bar, with the colour next to it in the palette.

#include "ui/common/button.h"
#include "ui/tools/host.h"

class QuilloraColorButtonView : public DrawingPimmButton {
 public:
  explicit QuilloraColorButtonView(QRectF frame);
  void setSelectedColor(const ColorComponents& selected, const ColorComponents* adjacent);
  void setEraseColorMode();
  void drawRect(QPainter& painter) override;

 private:
  QColor selected_ = Qt::black;
  std::optional<QColor> adjacent_;
  bool erasing_ = false;
};
