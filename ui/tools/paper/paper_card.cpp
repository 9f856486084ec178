#include "ui/tools/paper/paper_card.h"

#include <QPainterPath>

#include "services/app.h"

namespace {
constexpr double kCorner = 12;
constexpr double kScale = 2;  // pixels of a paper's picture a point
}  // namespace

// The texture lies on the colour as it will in the drawing. Drawn when it comes into view.
class PaperCard::Sheet : public View {
 public:
  using View::View;
  QColor color = Qt::white;
  QImage texture;
  Image icon;
  void drawRect(QPainter& painter) override {
    QPainterPath corners;
    corners.addRoundedRect(bounds(), kCorner, kCorner);
    if (!texture.isNull()) {
      QBrush brush(texture);
      brush.setTransform(QTransform::fromScale(1 / kScale, 1 / kScale));
      painter.fillPath(corners, brush);
      painter.setCompositionMode(QPainter::CompositionMode_Multiply);
    }
    painter.fillPath(corners, color);
    if (!icon.isNull()) icon.draw(painter, QRectF(width() / 2 - 16, height() / 2 - 16, 32, 32));
  }
};

PaperCard::PaperCard(QRectF sheet, const QString& title)
    : Control(sheet.adjusted(0, 0, 0, 26)),
      sheet_(make<Sheet>(QRectF({}, sheet.size()))),
      title_(make<Label>(QRectF(0, sheet.height() + 5, sheet.width(), 21))) {
  sheet_->setCornerRadius(kCorner);
  sheet_->setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
  sheet_->setUserInteractionEnabled(false);
  title_->setAlignment(Qt::AlignCenter);
  title_->setText(title);
  addSubview(sheet_);
  addSubview(title_);
  setChosen(false);
}

QPointF PaperCard::placeOfTick() const {
  constexpr QPointF kInset(24, 24);
  return frame().topLeft() + sheet_->frame().bottomRight() - kInset;
}

void PaperCard::loadTexture(const QString& file) {
  auto texture = std::make_shared<QImage>();
  loop().work(
      Priority::High,
      [texture, file,
       pixels = sheet_->bounds().size() * kScale] {  // papers are large: only what the card shows is kept
        const QImage whole(file);
        *texture = whole.copy(whole.rect() & QRect({}, pixels.toSize())).convertToFormat(QImage::Format_RGB32);
      },
      [texture, sheet = sheet_] {
        sheet->texture = *texture;
        sheet->setNeedsDisplay();
      });
}

void PaperCard::setColor(const QColor& paper) {
  if (sheet_->color == paper) return;
  sheet_->color = paper;
  sheet_->setNeedsDisplay();
}

void PaperCard::setIcon(const QString& name) {
  sheet_->icon = imageNamed(name, {32, 32});
  sheet_->setShadow({});
  setColor(QColor(255, 255, 255, 115));
}

void PaperCard::setChosen(bool chosen) { title_->setFont(systemFont(13, chosen ? 600 : 400)); }

void PaperCard::stateChanged() { sheet_->setAlpha(highlighted() ? 0.7 : 1); }
