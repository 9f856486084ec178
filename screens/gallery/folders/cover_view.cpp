#include "screens/gallery/folders/cover_view.h"

#include "screens/gallery/cloud/cloud_controls.h"
#include "screens/gallery/community/special_covers.h"
#include "screens/gallery/folders/folder_stack.h"
#include "services/app.h"

namespace {
const QRectF kBoard(25, 19, 749, 564);  // the cover without its shadow's margin
constexpr double kCorner = 12, kButton = 44;

// How each model writes its title, and where.
struct TitleModel {
  QRectF frame;
  double size, kerning;
  int weight, lines;
  bool capitals, centred;
  QColor own, other;
};
const TitleModel& titleModel(int model) {
  static const TitleModel models[] = {
      {{97, 360, 500, 80}, 42, 1, 400, 2, false, false, QColor(0x1f, 0x1f, 0x1f), QColor(144, 144, 144)},
      {{118, 518, 580, 40}, 18, 1.8, 400, 1, true, false, Qt::white, QColor(144, 144, 144)},
      {{275, 240, 252, 80}, 24, 2, 400, 2, true, true, QColor(0x1f, 0x1f, 0x1f), QColor(76, 76, 76)},
      {{392, 230, 266, 80}, 54, 1.8, 300, 2, false, false, Qt::white, QColor(161, 166, 168)}};
  return models[model >= 1 && model <= 4 ? model - 1 : 0];
}

QFont spaced(QFont font, double kerning) {
  font.setLetterSpacing(QFont::AbsoluteSpacing, kerning);
  return font;
}

// Cloth or painting, with the binding and the title's ground over it, as one picture.
class Board : public View {
 public:
  Board(const FolderCover& cover, const Image& binding) : View(kBoard), cover_(cover), binding_(binding) {}

 private:
  void drawRect(QPainter& painter) override {
    painter.setPen(Qt::NoPen);
    painter.setBrush(clothBrush(cover_, bounds().size()));
    painter.drawRoundedRect(bounds(), kCorner, kCorner);
    binding_.draw(painter, QRectF(-kBoard.topLeft(), CoverView::kSize));
  }
  FolderCover cover_;
  Image binding_;
};

Ref<Button> makeCoverButton(const char* icon) {
  auto button = make<DrawingPimmButton>(QRectF(0, 0, kButton, kButton));
  button->setImage(imageNamed(icon).tinted(Qt::white));
  button->setBackgroundColor(QColor(31, 31, 31, 107));
  button->setCornerRadius(kButton / 2);
  return button;
}

QString pictureOf(const FolderCover& cover) {
  if (cover.kind == FolderCover::Inspired) return "Groupe -1";
  if (cover.kind == FolderCover::Activities) return "Activities Cover";
  return cover.picture;
}
}  // namespace

QBrush clothBrush(const FolderCover& cover, QSizeF board) {
  QImage cloth = cover.background.isNull() ? imageNamed("quillora.folders.pattern.1.png").pixels : cover.background;
  cloth.setDevicePixelRatio(1);
  QBrush brush(cloth);
  if (cover.tile || cover.background.isNull()) {
    brush.setTransform(QTransform::fromScale(0.5, 0.5));
  } else {
    const QRectF place = fitted(cloth.size(), {{}, board}, Fill::AspectFill);
    const double scale = place.width() / cloth.width();
    brush.setTransform(QTransform::fromScale(scale, scale) * QTransform::fromTranslate(place.x(), place.y()));
  }
  return brush;
}

CoverView::CoverView(const FolderCover& cover) : View(QRectF({}, kSize)) {
  if (cover.view) {
    cover.view->setCenter(bounds().center());
    addSubview(cover.view);
    return;
  }
  const int number = cover.model >= 1 && cover.model <= 4 ? cover.model : 1;
  Ref<View> board;
  if (cover.kind == FolderCover::Drawings) {
    board = make<Board>(cover, imageNamed(QString("quillora.folders.model%1.png").arg(number)));
  } else {
    board = make<View>(kBoard);
    auto picture = make<ImageView>(bounds().translated(-kBoard.topLeft()));
    picture->setImage(imageNamed(pictureOf(cover)));
    if (cover.kind != FolderCover::Picture)
      picture->setMask(imageNamed("quillora.folders.mask.png"), picture->bounds());
    board->addSubview(picture);
  }
  board->setCornerRadius(kCorner);
  board->setShadow({QColor(0, 0, 0, 41), 20, {0, 10}});
  board->setUserInteractionEnabled(false);
  addSubview(board);
  captions_ = dressSpecialCover(*this, cover.kind);
  if (cover.kind != FolderCover::Drawings) return;

  const TitleModel& model = titleModel(number);
  const QColor color = cover.own ? model.own : model.other;
  const Qt::Alignment side = (model.centred ? Qt::AlignHCenter : Qt::AlignLeft) | Qt::AlignVCenter;
  title_ = make<Label>(model.frame);
  title_->setLook({.font = spaced(systemFont(model.size, model.weight), model.kerning),
                   .color = color,
                   .alignment = side,
                   .lines = model.lines,
                   .minimumScale = 0.4});
  title_->setText(model.capitals ? cover.title.toUpper() : cover.title);
  auto owner = make<Label>(QRectF(model.frame.x(), model.frame.bottom(), model.frame.width(), 20));
  owner->setLook({.font = spaced(systemFont(16.5, 600), 1.3),
                  .color = cover.own && color != Qt::white ? app().bundle.color("quiet") : color,
                  .alignment = side});
  owner->setText(cover.owner.toUpper());
  owner->setUserInteractionEnabled(false);
  addSubview(title_);
  addSubview(owner);
}

Button& CoverView::addSettingsButton() {
  addSubview(settings_ = makeCoverButton("fm.bt.settings.OFF"));
  settings_->setName("folder.settings");
  return *settings_;
}

Button& CoverView::addUbiquitousButton(FolderCover::Cloud state) {
  addSubview(cloud_ = makeCoverButton(cloudMarkOf(state)));
  cloud_->setName("folder.cloud");
  return *cloud_;
}

void setFolder(View& cover, double scale) {
  cover.setTransform(QTransform::fromScale(scale, scale));
  auto* folder = dynamic_cast<CoverView*>(&cover);
  if (folder && folder->captions_) {
    const double away = std::abs(scale - FolderStack::kCentred) / (FolderStack::kCentred - FolderStack::kAtRest);
    folder->captions_->setAlpha(std::max(0.0, 1 - away));
  }
  if (!folder) return;
  const QPointF inset = QPointF(kButton / 2 + 6, kButton / 2 + 6) / scale;
  const auto place = [scale](const Ref<Button>& button, QPointF center) {
    if (!button) return;
    button->setTransform(QTransform::fromScale(1 / scale, 1 / scale));
    button->setCenter(center);
  };
  place(folder->settings_, kBoard.bottomRight() - inset);
  place(folder->cloud_, kBoard.topLeft() + inset);
  // On the strip of an open folder it would be seen, but not answer.
  if (folder->cloud_) folder->cloud_->setAlpha(std::min(1.0, (1 - scale) / (1 - FolderStack::kCentred)));
}

NewFolderTile::NewFolderTile() : View(QRectF({}, CoverView::kSize)) {
  auto caption = make<Label>(QRectF(kBoard.left(), 356, kBoard.width(), 36));
  caption->setLook({.font = systemFont(24), .color = app().bundle.color("quiet.table"), .alignment = Qt::AlignCenter});
  caption->setText(tr("New folder"));
  addSubview(caption);
}

Image newFolderImage() { return imageNamed("quillora.folders.new.png").tinted(QColor(0xa3, 0x9d, 0x93)); }

void NewFolderTile::drawRect(QPainter& painter) {
  painter.setPen(QPen(app().bundle.color("outline"), 5));
  painter.setBrush(Qt::NoBrush);
  painter.drawRoundedRect(kBoard.adjusted(2.5, 2.5, -2.5, -2.5), 20, 20);
  newFolderImage().draw(painter, QRectF(355, 256, 90, 90));
}
