#pragma once
#include "kit/controls/control.h"

// A sheet of paper to choose, with its name below.
class PaperCard : public Control {
 public:
  static constexpr QSizeF kSheet{225, 149};  // on a tablet
  PaperCard(QRectF sheet, const QString& title);
  QPointF placeOfTick() const;            // its centre, in the superview
  void loadTexture(const QString& file);  // a worker reads it
  void setColor(const QColor& paper);
  void setIcon(const QString& name);  // instead of paper
  void setChosen(bool chosen);

 private:
  class Sheet;
  void stateChanged() override;
  Ref<Sheet> sheet_;
  Ref<Label> title_;
};
