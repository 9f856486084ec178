#include "ui/tools/colors/color_palettes_screen.h"

#include "document/drawing/quillora_document.h"
#include "kit/animate.h"
#include "kit/controls/alert.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/common/look.h"
#include "ui/common/play_audio.h"
#include "ui/tools/tool_host.h"

using Screen = QuilloraColorPaletteViewController;
using Cell = QuilloraColorPaletteTableViewCell;

namespace {
constexpr double kHeader = 60, kFooter = 60, kCardWidth = 352, kCardMargin = 8, kCardTop = 4, kAboveSheet = 56,
                 kColorBar = 50;  // points
constexpr double kFade = 0.2;
constexpr int kDrawingRow = 0, kOffset = 1;  // the rows above the palettes

ColorPalettes& palettes() { return ColorPalettes::shared(); }

bool isKept(Colors colors) {
  ColorPalettes::sortColors(colors);
  const auto isSame = [&](Colors palette) {
    ColorPalettes::sortColors(palette);
    return palette == colors;
  };
  return isSame(ColorPalettes::blackAndWhiteColors()) || std::ranges::any_of(palettes().colors(), isSame);
}

// With none, the selected palette is the current one.
void setColorsOfDrawing(const std::optional<Colors>& colors) {
  if (auto document = QuilloraDocument::currentDocument()) document->state.colors = colors;
}
}  // namespace

// --- The view ----------------------------------------------------------------------------------------------------

void Screen::loadView() {
  auto outside = make<Control>(QRectF({}, app().device.screen));
  outside->on(Control::UpInside, this, "dismiss", &Screen::coreDismiss);
  auto root = make<View>(outside->frame());
  for (const Ref<View>& view : QList<Ref<View>>{outside, root}) view->setAutoresizingMask(kFills);
  root->addSubview(outside);
  outside_ = outside;

  if (app().device.isPhone()) {
    outside->setBackgroundColor(colorNamed("tracing"));
    card_ = makeCard(root->bounds().adjusted(0, app().device.safeArea.top() + kAboveSheet, 0, 0),
                     TopLeftCorner | TopRightCorner);
  } else {
    // Beside the colour bar and without an overlay: a palette that is tried is seen in the bar, next to the drawing.
    const double left = root->width() - kColorBar - kCardMargin - kCardWidth;
    // The corner buttons would look out above it.
    card_ = makeCard({left, kCardTop, kCardWidth, root->height() - kCardTop - kCardMargin}, AllCorners);
    card_->setAutoresizingMask(FlexibleLeft | FlexibleHeight);
  }
  root->addSubview(card_);
  setView(root);
}

Ref<View> Screen::makeCard(QRectF frame, int corners) {
  auto card = make<View>(frame);
  dressPanel(*card, corners);
  card->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});
  const double width = frame.width(), margin = Cell::marginForWidth(width);
  const double footer = frame.height() - app().device.safeArea.bottom() - kFooter;

  auto close = makeIconButton("ql20.close", {width - margin - 34, 5, 50, 50});
  close->setName("Close");
  close->on(Control::UpInside, this, "dismiss", &Screen::coreDismiss);
  tableView_ = make<TableView>(QRectF(0, kHeader, width, footer - kHeader));
  tableView_->source = this;
  tableView_->setAutoresizingMask(FlexibleHeight);
  card->addSubview(makeTitle(tr("Palettes"), {margin, 0, 200, kHeader}));
  card->addSubview(close);
  card->addSubview(tableView_);
  const auto upperLine = makeHairline({0, kHeader, width, 1}), lowerLine = makeHairline({0, footer, width, 1});
  lowerLine->setAutoresizingMask(FlexibleTop);
  card->addSubview(upperLine);
  card->addSubview(lowerLine);

  const double third = (width - 2 * margin) / 3;
  auto addButton = [&](int place, const char* title, Qt::Alignment side, void (Screen::*action)()) {
    const bool goesOn = side == Qt::AlignRight;
    auto button = makeTextButton(tr(title), {margin + place * third, footer + 5, third, 50}, side, goesOn);
    button->setAutoresizingMask(FlexibleTop);
    button->on(Control::UpInside, this, title, action);
    card->addSubview(button);
    return button;
  };
  removeButton_ = addButton(0, "Delete", Qt::AlignLeft, &Screen::remove);
  addButton(1, "New", Qt::AlignCenter, &Screen::create);
  shareButton_ = addButton(2, "Load", Qt::AlignRight, &Screen::share);
  return card;
}

void Screen::viewDidLoad() {
  auto document = QuilloraDocument::currentDocument();
  if (!document) return;
  if (document->state.hasOwnColors()) documentColors_ = document->state.colors;
  document->readDrawingColors();  // whoever tries palettes and comes back finds the colour of now, not of the last save
  colorsInUse_ = {document->state.color0, document->state.color1};
}

void Screen::onViewWillAppear() {
  tableView_->reloadData();
  selectRowAtIndex(documentColors_ ? kDrawingRow : palettes().index() + kOffset);
  tableView_->scrollRowToMiddle({0, selectedRow()}, false);
}

// Each by itself: faded together they would be painted as one picture of the whole screen.
void Screen::setAlpha(double alpha) {
  card_->setAlpha(alpha);
  if (outside_->backgroundColor().isValid()) outside_->setAlpha(alpha);
}

void Screen::showIn(View& screen) {
  view().setFrame(screen.bounds());
  {
    NoAnimation none;
    setAlpha(0);
  }
  screen.addSubview(viewRef());
  presentOverlay(view(), {.cancel = [this] { coreDismiss(); }});
  animate({.seconds = kFade, .touches = true}, [this] { setAlpha(1); });
}

void Screen::removeFromScreen() {
  withdrawOverlay(view());
  view().setUserInteractionEnabled(false);
  animate(
      {.seconds = kFade}, [this] { setAlpha(0); }, [root = viewRef()] { root->removeFromSuperview(); });
}

// --- The table ---------------------------------------------------------------------------------------------------

int Screen::tableViewNumberOfRowsInSection(TableView&, int) { return int(palettes().colors().size()) + kOffset; }

Colors Screen::colorsAtIndexPath(TableRow path) const {
  return path.row == kDrawingRow ? documentColors_.value_or(Colors()) : palettes().colorsAtIndex(path.row - kOffset);
}

double Screen::tableViewHeightForRow(TableView&, TableRow path) {
  return Cell::rowHeightForColors(colorsAtIndexPath(path));
}

Ref<View> Screen::tableViewViewForHeaderInSection(TableView& table, int) {
  auto header = make<View>(QRectF(0, 0, table.width(), 36));
  const double margin = Cell::marginForWidth(table.width());
  header->addSubview(makeCaption(tr("In this drawing"), {margin, 10, table.width() - 2 * margin, 17}));
  return header;
}

Ref<TableCell> Screen::tableViewCellForRow(TableView&, TableRow path) {
  auto cell = make<Cell>();
  cell->delegate = this;
  cell->setMosaicColors(colorsAtIndexPath(path));
  cell->separatorView().setHidden(path.row != kDrawingRow);
  cell->selectable = path.row != kDrawingRow || documentColors_;
  return cell;
}

int Screen::selectedRow() const { return documentColorsSelected_ ? kDrawingRow : palettes().index() + kOffset; }

void Screen::selectRowAtIndex(int row) {
  documentColorsSelected_ = row == kDrawingRow && documentColors_;
  if (!documentColorsSelected_) palettes().setIndex(std::max(0, row - kOffset));
  removeButton_->setEnabled(!documentColorsSelected_);
  shareButton_->setTitle(tr(documentColorsSelected_ ? "Save" : "Load"));
  shareButton_->setEnabled(documentColorsSelected_ ? !documentColorsSaved_ : !palettes().currentColors().isEmpty());
  tableView_->selectRow(TableRow{0, selectedRow()});
  showSelectedRow();
}

void Screen::showSelectedRow() {
  const TableRow path{0, selectedRow()};
  const TableCell* cell = tableView_->cellForRow(path);
  if (!cell || !cell->frame().intersects(tableView_->bounds())) tableView_->scrollRowToMiddle(path, true);
}

void Screen::tableViewDidSelectRow(TableView&, TableRow path) {
  playAudio("clic03", "aiff");
  if (path.row == selectedRow()) return coreDismiss();
  setColorsOfDrawing(path.row == kDrawingRow ? documentColors_ : std::nullopt);
  selectRowAtIndex(path.row);
  notify();
  if (documentColorsSelected_) toolHost()->useColorOfDrawing();
}

// --- The buttons -------------------------------------------------------------------------------------------------

void Screen::share() {
  if (documentColorsSelected_) return saveDocumentColors();
  replaceDocumentColors([this] { giveToDocument(palettes().currentColors()); });
}

void Screen::create() {
  replaceDocumentColors([this] { giveToDocument(ColorPalettes::blackAndWhiteColors()); });
}

// Colours that were mixed on this drawing are in no palette, and there is no way back to them.
void Screen::replaceDocumentColors(std::function<void()> replace) {
  if (documentColorsSaved_ || !documentColors_ || isKept(*documentColors_)) return replace();
  auto alert = make<QuilloraAlertView>(tr("Palettes"), tr("The colors of this drawing aren't saved as a palette."));
  alert->button(tr("Cancel"), QuilloraAlertView::CancelButton);
  alert->button(tr("Replace them"), QuilloraAlertView::Destructive, [self = Weak<Screen>(this), replace] {
    if (self) replace();
  });
  alert->show();
}

void Screen::saveDocumentColors() {
  auto& all = palettes().colors();
  ColorPalettes::sortColors(*all.insert(all.begin(), *documentColors_));
  setColorsOfDrawing(std::nullopt);
  documentColorsSaved_ = true;
  tableView_->insertRow({0, kOffset});
  selectRowAtIndex(kOffset);
  palettes().write();  // now: the application may be closed before this screen is
  notify();
  tableView_->scrollRowToMiddle({0, kOffset}, true);
}

void Screen::giveToDocument(const Colors& colors) {
  documentColors_ = colors;
  setColorsOfDrawing(documentColors_);
  documentColorsSaved_ = true;
  tableView_->reloadRow({0, kDrawingRow});
  selectRowAtIndex(kDrawingRow);
  notify();
  tableView_->scrollRowToMiddle({0, kDrawingRow}, true);
}

void Screen::remove() {
  if (palettes().colors().size() < 2) {
    auto alert = make<QuilloraAlertView>(tr("Delete"), tr("There is only one color palette, you can't delete it."));
    alert->button(tr("OK"));
    return alert->show();
  }
  showSelectedRow();
  auto alert = make<QuilloraAlertView>(tr("Delete"), tr("Do you want to delete this color palette?"));
  alert->button(tr("Cancel"), QuilloraAlertView::CancelButton);
  alert->button(tr("Delete"), QuilloraAlertView::Destructive, [self = Weak<Screen>(this)] {
    if (self) self->removeSelectedPalette();
  });
  alert->show();
}

void Screen::removeSelectedPalette() {
  auto& all = palettes().colors();
  if (documentColorsSelected_ || all.size() < 2) return;  // the answer comes after the alert has faded
  const int index = palettes().index();
  all.erase(all.begin() + index);
  palettes().setIndex(0);
  tableView_->deleteRow({0, index + kOffset});
  setColorsOfDrawing(documentColors_);
  selectRowAtIndex(kDrawingRow);  // without colours of the drawing the first palette takes over
  palettes().write();
  notify();
}

// The drawing goes on with the selected palette.
void Screen::coreDismiss() {
  if (documentColorsSelected_) return finish();
  replaceDocumentColors([this] { finish(); });
}

void Screen::finish() {
  const Colors shown = palettes().currentColors();
  palettes().write();
  if (palettes().currentColors() != shown) notify();  // writing sorts, and a drawing may have brought another order
  delegate->colorPaletteViewControllerWillDismiss(*this);
}

void Screen::notify() {
  // A save in between has noted the colours of a palette that was only tried.
  if (auto document = QuilloraDocument::currentDocument())
    std::tie(document->state.color0, document->state.color1) = colorsInUse_;
  announceCurrentColors(this);
}
