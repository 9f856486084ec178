#include "ui/tools/decals/pattern_box_base.h"

#include "services/app.h"
#include "ui/common/dock_frames.h"
#include "ui/common/look.h"
#include "ui/tools/decals/tile_images.h"

using PatternBox = DrawingPimmWallPaperViewController;

namespace {
struct Roller {
  const char *image, *preset;
};
constexpr std::array<Roller, 20> kRollers{{
    {"01.Fleur.motif.01.rotation.png", "roller-fleur"},
    {"02.Rond.One.motif.rotation.png", "roller-rondOneMotif"},
    {"03.Rond Motif.rotation.png", "roller-rondMotif"},
    {"04.Pierre.alt.motif.rotation.png", "roller-pierre"},
    {"05.Rond.perce.motif.rotation.png", "roller-rondPerceMotif"},
    {"06.Coeur.couleur.01.png", "roller-coeurCouleur"},
    {"07.Coeur.motif.rotation.02.png", "roller-coeurMotif"},
    {"08.Arbres.simples.couleur.png", "roller-arbres"},
    {"09.flowers.couleur.rotation.png", "roller-flowers"},
    {"10.Bonbon.rond.couleur.rotation.03.png", "roller-bonbon1"},
    {"11.Bonbon.rond.couleur.rotation.04.png", "roller-bonbon2"},
    {"12.Raillure.couleur.02.rotation.png", "roller-rayureCouleur"},
    {"13.Raillure.motif.rotation.B.png", "roller-rayureMotif"},
    {"14.Carreau.motif.02.rotation.png", "roller-carreau"},
    {"15.Arc.motif.png", "roller-arc"},
    {"16.octav.motif.rotation.png", "roller-octave"},
    {"17.Nuages.couleur.png", "roller-nuages"},
    {"18.damier.motif.rotation.png", "roller-damier"},
    {"19.damier.3d.motif.png", "roller-damier3D"},
    {"", "roller"},
}};
constexpr int kRows = 2, kColumns = int(kRollers.size()) / kRows;
constexpr double kTile = 64, kStep = 72, kTop = 33;
constexpr double kRing = 3, kRingGap = 2, kTileCorner = 8;
}  // namespace

PatternBox::DrawingPimmWallPaperViewController() {
  iPad_frame = {141, 500, 730, 202};
  iPhone_frame = dockFrames().sheet;
  iPhone_frame.setTop(iPhone_frame.bottom() - iPad_frame.height());
  lastSelectedTool = int(kRollers.size()) - 1;
}

void PatternBox::loadView() {
  setView(make<View>(app().device.isPhone() ? iPhone_frame : iPad_frame));
  dressPanel(view());
  mainScrollView = make<DrawingPimmScrollView>(view().bounds());
  mainScrollView->pagingEnabled = true;
  const double page = view().width();
  const int onPage = int(page / kStep);
  const double left = (page - onPage * kStep + kStep - kTile) / 2;
  mainScrollView->setContentSize({page * ((kColumns + onPage - 1) / onPage), view().height()});
  view().addSubview(mainScrollView);
  QList<Ref<Button>> tiles;
  for (int tag = 0; tag < int(kRollers.size()); ++tag) {
    const int column = tag / kRows;
    auto tile = make<DrawingPimmButton>(QRectF(page * (column / onPage) + left + kStep * (column % onPage),
                                               kTop + kStep * (tag % kRows), kTile, kTile));
    tile->setTag(tag);
    dressPicture(*tile, kTileCorner);
    mainScrollView->addSubview(tile);
    tiles << tile;
  }
  setTiles(tiles);
  setWallPaperButtonsColor();
}

void PatternBox::needsViewUnload() {
  radioButtons_ = nullptr;
  selectedItem_ = nullptr;
  Box::needsViewUnload();
}

void PatternBox::setTiles(const QList<Ref<Button>>& tiles) {
  radioButtons_ = make<DrawingPimmRadioButtons>(tiles, Delegate<DrawingPimmRadioButtonsDelegate>(this));
  radioButtons_->setHighlightedWhenSelected(false);  // the ring tells; a second tap on the tile closes the box
  const double side = kTile + 2 * (kRing + kRingGap);
  selectedItem_ = make<View>(QRectF(0, 0, side, side));
  selectedItem_->setBorderColor(colorNamed("accent"));
  selectedItem_->setBorderWidth(kRing);
  selectedItem_->setCornerRadius(kTileCorner + kRing + kRingGap);
  selectedItem_->setUserInteractionEnabled(false);
  selectedItem_->setHidden(true);
  mainScrollView->addSubview(selectedItem_);
}

void PatternBox::updateButtonColorWithComponents(const ColorComponents& color, const ColorComponents& harmonic) {
  color_ = opaqueColor(color);
  harmonicColor_ = opaqueColor(harmonic);
  if (radioButtons_) setWallPaperButtonsColor();
}

void PatternBox::setWallPaperButtonsColor() {
  for (auto& tile : radioButtons_->buttons()) {
    const QString name = kRollers[size_t(tile->tag())].image;
    renderer_->render(*tile, [name, picture = imageNamedNoCache(name), color = color_, harmonic = harmonicColor_](
                                 QSize size) { return rollerTileImage(size, name, picture, color, harmonic); });
  }
}

void PatternBox::selectAtOpening() {
  if (!radioButtons_) return loadCurrentPreset();
  isOpening_ = true;
  for (auto& tile : radioButtons_->buttons())
    if (tile->tag() == lastSelectedTool) radioButtons_->setSelected(tile.get());
  isOpening_ = false;
}

void PatternBox::showNoSelection() {
  if (radioButtons_) radioButtons_->setSelected(nullptr);
}

void PatternBox::radioButtonsValueChanged(DrawingPimmRadioButtons& group) {
  const Button* tile = group.selected();
  selectedItem_->setHidden(!tile);
  if (!tile) return;
  selectedItem_->setCenter(tile->center());
  lastSelectedTool = int(tile->tag());
  if (isOpening_) showPageOf(*tile);
  delegate->boxDidSelectTool(*this, !isOpening_, !isOpening_);
  loadCurrentPreset();
}

void PatternBox::showPageOf(const View& tile) {
  const double page = mainScrollView->width();
  mainScrollView->setContentOffset(mainScrollView->clamped({std::floor(tile.center().x() / page) * page, 0}));
}

void PatternBox::loadCurrentPreset() {
  updater->compositeLayersWithMode(ToolCompositing::Normal);
  updater->loadPreset(kRollers.at(size_t(lastSelectedTool)).preset);
}
