#include "ui/tools/decals/patterns_page.h"

#include "services/app.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/dock_frames.h"
#include "ui/tools/decals/tile_images.h"
#include "ui/tools/layers/layer_look.h"

namespace {
constexpr double kTile = 64, kStep = 80, kCorner = 8, kDots = 6;
constexpr double kAround = 8;  // between a page's edge and its tiles: the selection's ring needs it
constexpr double kLeft = 20 - kAround;

// Where things stand beside the tiles.
struct Column {
  double top, width, right, height, step, gap;
};
constexpr Column kTabletColumn{.top = 76, .width = 44, .right = 10, .height = 44, .step = 52, .gap = 20};
constexpr Column kPhoneColumn{.top = 60, .width = 196, .right = 16, .height = 48, .step = 48, .gap = 25};
const Column& column() { return app().device.isPhone() ? kPhoneColumn : kTabletColumn; }

int tilesAcross(double page) { return int((page - column().width - column().right - kLeft) / kStep); }

void paint(Button& button, const QColor& color) {
  button.setTintColor(color);
  button.setTitleColor(color);
}
}  // namespace

PatternsPage::PatternsPage(double tabletWidth, QList<PatternTile> tiles, Ref<TileRenderer> renderer,
                           const Actions& actions)
    : BoxPage(tabletWidth), tiles_(std::move(tiles)), renderer_(std::move(renderer)) {
  addTiles();
  addButtons(actions);
}

bool PatternsPage::hasOneColumn() { return app().device.isPhone() && tilesAcross(dockFrames().sheet.width()) < 2; }

void PatternsPage::addTiles() {
  const int across = tilesAcross(width()), onPage = across * kPatternRows;
  pages_ = addPages({kLeft, column().top - kAround, across * kStep, kPatternRows * kStep},
                    int(tiles_.size() + onPage - 1) / onPage);
  for (int place = 0; place < tiles_.size(); ++place) {
    auto tile = make<DrawingPimmButton>(
        QRectF(kAround + kStep * (place / kPatternRows), kAround + kStep * (place % kPatternRows), kTile, kTile));
    tile->setTag(tiles_[place].tag);
    tile->setName(QString("pattern.%1").arg(tile->tag()));
    dressPicture(*tile, kCorner);
    pages_->addSubview(tile);
    buttons_ << tile;
  }
}

void PatternsPage::addButtons(const Actions& actions) {
  double y = column().top;
  const auto next = [&] { return std::exchange(y, y + column().step); };
  const auto addMode = [&](PatternMode mode, const QString& name, const QString& title) {
    modeButtons_ << addButton("bt." + name, name, title, next(),
                              [select = actions.selectPatternMode, mode] { select(mode); });
  };
  addMode(PatternMode::Fill, "pattern.fill", tr("Fill"));
  addMode(PatternMode::Draw, "pattern.draw", tr("Draw"));
  addMode(PatternMode::Area, "pattern.area", tr("Area"));
  const QRectF last = modeButtons_.last()->frame();
  y += column().gap;
  addSubview(makeHairline({last.x() + 5, std::floor((last.bottom() + y) / 2), last.width() - 10, 1}));
  multiplyButton_ = addButton("ql20.blending.darken.32", "pattern.multiply", tr("Multiply"), next(), actions.multiply);
  alphaLockButton_ = addButton(alphaLockIcon(false), "pattern.alphaLock", tr("Lock Alpha"), next(), actions.alphaLock);
  addButton("tip.settings.off", "pattern.settings", tr("Pattern settings"), next(), actions.settings);
  if (actions.help) addButton("fm.bt.help.OFF", "pattern.help", tr("Help"), next(), actions.help);
}

Ref<Button> PatternsPage::addButton(const QString& icon, const QString& name, const QString& title, double y,
                                    std::function<void()> action) {
  auto button = makeIconButton(icon, {width() - column().right - column().width, y, column().width, column().height});
  button->setName(name);
  button->setCornerRadius(kCorner);
  if (app().device.isPhone()) {
    button->setTitle(title);
    button->contentAlignment = Qt::AlignLeft;
    button->contentInsets = {16, 0, 0, 0};
  }
  button->on(Control::UpInside, this, "choose", std::move(action));
  addSubview(button);
  return button;
}

void PatternsPage::setColor(const QColor& color) {
  const QuilloraView* canvas = QuilloraView::currentView();
  GradientSettings gradient = canvas ? canvas->gradient : GradientSettings();
  gradient.color = color;
  for (qsizetype place = 0; place < tiles_.size(); ++place) {
    const PatternTile& tile = tiles_[place];
    const QString path = tile.imageName.isEmpty() ? QString() : app().bundle.path(tile.imageName);
    gradient.index = tile.gradient.value_or(0);
    renderer_->render(*buttons_[place], [tile, path, color, gradient, dots = kDots * app().device.scale](QSize size) {
      if (tile.gradient) return gradientTileImage(size, gradient, 1, dots);
      if (!tile.imageName.isEmpty()) return maskTileImage(size, path, color);
      return plainTileImage(size, color, opacityOfPlainTile(tile.tag));
    });
  }
}

void PatternsPage::showMode(PatternMode mode) {
  for (int index = 0; index < modeButtons_.size(); ++index) {
    Button& button = *modeButtons_[index];
    const bool inUse = index == int(mode);
    button.setBackgroundColor(inUse ? colorNamed("accent") : QColor());
    button.setUserInteractionEnabled(!inUse);
    paint(button, inUse ? QColor(Qt::white) : colorNamed("ink"));
  }
}

void PatternsPage::showMultiply(bool multiply) {
  multiplyButton_->setImage(imageNamed(multiply ? "ql20.blending.darken.32" : "ql20.blending.normal.32"));
  paint(*multiplyButton_, colorNamed(multiply ? "accent" : "ink"));
}

void PatternsPage::showAlphaLock(bool locked) {
  alphaLockButton_->setImage(imageNamed(alphaLockIcon(locked)));
  paint(*alphaLockButton_, colorNamed(locked ? "accent" : "ink"));
}
