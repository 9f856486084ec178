#pragma once
// A row of the palettes screen: one palette as a mosaic of squares, always in complete lines.

#include "document/drawing/color_palettes.h"
#include "kit/controls/table.h"

// Which colours of a palette its mosaic shows: all, or 27 evenly taken.
QList<int> mosaicIndexes(int count);

// One square. Without a colour it is an empty place.
class QuilloraColorView : public View {
 public:
  using View::View;
  QColor color() const { return color_; }
  void setColor(const QColor& color);
  void drawRect(QPainter& painter) override;

 private:
  QColor color_;
};

class QuilloraColorPaletteTableViewCell;

struct QuilloraColorPaletteTableViewCellDelegate {
  virtual ~QuilloraColorPaletteTableViewCellDelegate() = default;
  virtual bool cellShouldDelete(QuilloraColorPaletteTableViewCell&) { return false; }
  virtual bool cellShouldShare(QuilloraColorPaletteTableViewCell&) { return false; }
};

class QuilloraColorPaletteTableViewCell : public TableCell {
 public:
  Delegate<QuilloraColorPaletteTableViewCellDelegate> delegate;
  static double marginForWidth(double width);  // on each side of the nine squares
  static double rowHeightForColors(const Colors& colors);

  QuilloraColorPaletteTableViewCell();
  void setMosaicColors(const Colors& colors);
  View& separatorView() { return *separatorView_; }  // a line below, hidden at first
  void layoutSubviews() override;

 protected:
  void stateChanged() override;

 private:
  Ref<View> mosaicView_, separatorView_, selectedEdge_;
};
