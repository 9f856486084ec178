#include "ui/tools/colors/color_palette_cell.h"

#include <cmath>

#include "ui/common/look.h"

namespace {
constexpr double kSquare = 32, kAboveAndBelow = 16;  // points
constexpr int kPerLine = 9, kMostSquares = 27;

int linesFor(const Colors& colors) { return colors.size() > 2 * kPerLine ? 3 : 2; }
}  // namespace

QList<int> mosaicIndexes(int count) {
  const int shown = std::min(count, kMostSquares);
  QList<int> indexes;
  for (int i = 0; i < shown; ++i) indexes << (i == 0 ? 0 : int(std::lround(i * (count - 1.0) / (shown - 1))));
  return indexes;
}

void QuilloraColorView::setColor(const QColor& color) {
  color_ = color;
  setNeedsDisplay();
}

void QuilloraColorView::drawRect(QPainter& painter) {
  if (color_.isValid()) return painter.fillRect(bounds(), color_);
  painter.fillRect(bounds(), QColor(242, 242, 242));
  painter.fillRect(bounds().adjusted(1, 1, -1, -1), QColor(249, 249, 249));
}

double QuilloraColorPaletteTableViewCell::marginForWidth(double width) {
  return std::round((width - kPerLine * kSquare) / 2);
}

double QuilloraColorPaletteTableViewCell::rowHeightForColors(const Colors& colors) {
  return linesFor(colors) * kSquare + 2 * kAboveAndBelow;
}

QuilloraColorPaletteTableViewCell::QuilloraColorPaletteTableViewCell()
    : mosaicView_(make<View>()), separatorView_(makeHairline({})), selectedEdge_(make<View>()) {
  dressPicture(*mosaicView_, 5);
  selectedEdge_->setBackgroundColor(colorNamed("accent"));
  selectedEdge_->setHidden(true);
  separatorView_->setHidden(true);
  for (const auto& part : {mosaicView_, separatorView_, selectedEdge_}) {
    part->setUserInteractionEnabled(false);
    addSubview(part);
  }
}

void QuilloraColorPaletteTableViewCell::setMosaicColors(const Colors& colors) {
  for (const auto& old : QList(mosaicView_->subviews())) old->removeFromSuperview();
  const QList<int> shown = mosaicIndexes(int(colors.size()));
  const int lines = linesFor(colors);
  mosaicView_->setFrame({marginForWidth(width()), kAboveAndBelow, kPerLine * kSquare, lines * kSquare});
  for (int place = 0; place < lines * kPerLine; ++place) {
    const int line = place / kPerLine, column = place % kPerLine;
    auto square = make<QuilloraColorView>(QRectF(column * kSquare, line * kSquare, kSquare, kSquare));
    if (place < shown.size()) square->setColor(colors[shown[place]]);
    mosaicView_->addSubview(square);
  }
}

void QuilloraColorPaletteTableViewCell::layoutSubviews() {
  mosaicView_->setFrame({QPointF(marginForWidth(width()), kAboveAndBelow), mosaicView_->bounds().size()});
  selectedEdge_->setFrame({0, 0, 3, height()});
  separatorView_->setFrame({0, height() - 1, width(), 1});
}

void QuilloraColorPaletteTableViewCell::stateChanged() {
  TableCell::stateChanged();
  selectedEdge_->setHidden(!selected());
}
