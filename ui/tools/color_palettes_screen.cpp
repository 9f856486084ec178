#include "ui/tools/color_palettes_screen.h"

#include <QPainterPath>
#include <cmath>

#include "document/quillora_document.h"
#include "kit/alert.h"
#include "kit/animate.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/common/look.h"

namespace {
constexpr double kSquare = 32, kListWidth = 352, kHeader = 60, kFooter = 60;
constexpr double kFade = 0.2;
constexpr int kPerRow = 9, kMost = 27;

ColorPalettes& palettes() { return ColorPalettes::shared(); }
Ref<QuilloraDocument> document() { return QuilloraDocument::currentDocument(); }
double rowHeight(const Colors& colors) { return colors.size() < 19 ? 96 : 128; }
}  // namespace

QList<int> QuilloraColorPaletteViewController::mosaicIndexes(int count) {
  QList<int> indexes;
  const double step = std::max((count - 1) / 26.0, 1e-3);
  for (double at = 0; at < count - 0.5; at += step)
    if (const int index = int(std::round(at)); indexes.isEmpty() || index > indexes.last()) indexes << index;
  return indexes;
}

// A palette as a mosaic of squares, always in complete lines.
class QuilloraColorPaletteViewController::Row : public Control {
 public:
  Row(const Colors& colors, bool ofDrawing)
      : Control(QRectF(0, 0, kListWidth, rowHeight(colors))), colors_(colors), ofDrawing_(ofDrawing) {}
  void drawRect(QPainter& painter) override {
    if (selected() || highlighted()) painter.fillRect(bounds(), colorNamed(selected() ? "blush" : "well"));
    if (selected()) painter.fillRect(QRectF(0, 0, 3, height()), colorNamed("accent"));
    if (ofDrawing_) {
      imageNamed("bt.gallery", {18, 18}).tinted(colorNamed("quiet")).draw(painter, {7.5, 23, 18, 18});
      painter.fillRect(QRectF(0, height() - 1, width(), 1), colorNamed("line"));
    }
    const QList<int> shown = mosaicIndexes(int(colors_.size()));
    const int places = shown.size() > 2 * kPerRow ? kMost : 2 * kPerRow;
    QPainterPath corners;
    corners.addRoundedRect(QRectF(kSquare, 16, kPerRow * kSquare, places / kPerRow * kSquare), 5, 5);
    painter.setClipPath(corners);
    for (int place = 0; place < places; ++place) {
      const QRectF square(kSquare + place % kPerRow * kSquare, 16 + place / kPerRow * kSquare, kSquare, kSquare);
      painter.fillRect(square, place < shown.size() ? colors_[shown[place]] : QColor(242, 242, 242));
      if (place >= shown.size()) painter.fillRect(square.adjusted(1, 1, -1, -1), QColor(249, 249, 249));
    }
  }

 private:
  Colors colors_;
  bool ofDrawing_;
};

void QuilloraColorPaletteViewController::loadView() {
  auto root = make<View>(QRectF({}, app().device.screen));
  auto veil = make<Control>(root->bounds());
  veil->setBackgroundColor(colorNamed("tracing"));
  veil->setAutoresizingMask(FlexibleWidth | FlexibleHeight);
  veil->on(Control::UpInside, this, "dismiss", [this] { dismiss(); });
  const double height = std::min(640.0, root->height() - 64);
  auto card = make<View>(QRectF((root->width() - kListWidth) / 2, (root->height() - height) / 2, kListWidth, height));
  dressPanel(*card);
  card->setShadow({QColor(0, 0, 0, 36), 12, {0, 6}});

  list_ = make<ButtonScrollView>(QRectF(0, kHeader, kListWidth, height - kHeader - kFooter));
  using Self = QuilloraColorPaletteViewController;
  auto close = makeIconButton("ql20.close", {kListWidth - 56, 5, 50, 50});
  close->on(Control::UpInside, this, "dismiss", &Self::dismiss);
  for (const Ref<View>& part :
       QList<Ref<View>>{makeTitle(tr("Palettes"), {32, 0, 200, kHeader}), close, list_,
                        makeHairline({0, kHeader, kListWidth, 1}), makeHairline({0, height - kFooter, kListWidth, 1})})
    card->addSubview(part);

  auto button = [&](const char* text, double x, Qt::Alignment side, bool goesOn, void (Self::*action)()) {
    auto made = makeTextButton(tr(text), {x, height - kFooter + 5, 96, 50}, side, goesOn);
    made->on(Control::UpInside, this, text, action);
    card->addSubview(made);
    return made;
  };
  removeButton_ = button("Delete", 32, Qt::AlignLeft, false, &Self::remove);
  button("New", 128, Qt::AlignCenter, false, &Self::create);
  shareButton_ = button("Load", 224, Qt::AlignRight, true, &Self::share);
  root->addSubview(veil);
  root->addSubview(card);
  setView(root);
  if (document()) documentColors_ = document()->colors;
}

void QuilloraColorPaletteViewController::onViewWillAppear() {
  reload();
  selectRowAtIndex(documentColors_ ? 0 : palettes().index() + 1);
}

int QuilloraColorPaletteViewController::selectedRow() const {
  return documentColorsSelected_ ? 0 : palettes().index() + 1;
}

Colors QuilloraColorPaletteViewController::colorsOfRow(int row) const {
  return row == 0 ? documentColors_.value_or(Colors()) : palettes().colorsAtIndex(row - 1);
}

void QuilloraColorPaletteViewController::reload() {
  for (auto& row : rows_) row->removeFromSuperview();
  rows_.clear();
  double y = 0;
  for (int index = 0; index <= int(palettes().colors().size()); ++index) {
    auto row = make<Row>(colorsOfRow(index), index == 0);
    row->setFrame({0, y, kListWidth, row->height()});
    row->on(Control::UpInside, this, "tap", [this, index] { tapped(index); });
    list_->addSubview(row);
    rows_ << row;
    y += row->height();
  }
  list_->setContentSize({kListWidth, y});
}

void QuilloraColorPaletteViewController::selectRowAtIndex(int row) {
  documentColorsSelected_ = row == 0 && documentColors_;
  if (!documentColorsSelected_) palettes().setIndex(row - 1);
  removeButton_->setEnabled(!documentColorsSelected_);
  shareButton_->setTitle(tr(documentColorsSelected_ ? "Save" : "Load"));
  shareButton_->setEnabled(!documentColorsSelected_ || !documentColorsSaved_);
  for (int index = 0; index < rows_.size(); ++index) rows_[index]->setSelected(index == row);
  showRow(row);
}

void QuilloraColorPaletteViewController::showRow(int row) {
  if (row >= 0 && row < rows_.size() && !rows_[row]->frame().intersects(list_->bounds())) scrollToRow(row);
}

void QuilloraColorPaletteViewController::scrollToRow(int row) {
  if (row < 0 || row >= rows_.size()) return;
  const double y = rows_[row]->center().y() - list_->height() / 2;
  list_->setContentOffset(list_->clamped({0, y}), true);
}

void QuilloraColorPaletteViewController::tapped(int row) {
  if (QuilloraInfoSettings::shared().playAudio) app().sounds->play("clic03", "aiff");
  if (row == selectedRow()) return dismiss();
  if (row == 0 && !documentColors_) return;  // the drawing has no colours of its own
  if (document()) document()->colors = row == 0 ? documentColors_ : std::nullopt;
  selectRowAtIndex(row);
  notify();
}

void QuilloraColorPaletteViewController::share() {
  const Colors copy = palettes().currentColors();
  int row = 0;
  if (documentColorsSelected_) {  // save the drawing's colours as a palette
    if (document()) document()->colors.reset();
    auto& all = palettes().colors();
    all.insert(all.begin(), copy);
    row = 1;
  } else {  // load the palette into the drawing
    documentColors_ = copy;
    if (document()) document()->colors = copy;
  }
  documentColorsSaved_ = true;
  reload();
  selectRowAtIndex(row);
  notify();
  scrollToRow(row);
}

void QuilloraColorPaletteViewController::create() {
  documentColors_ = ColorPalettes::blackAndWhiteColors();
  if (document()) document()->colors = documentColors_;
  documentColorsSaved_ = true;
  reload();
  selectRowAtIndex(0);
  notify();
  scrollToRow(0);
}

void QuilloraColorPaletteViewController::remove() {
  if (palettes().colors().size() < 2) {
    auto alert = make<Alert>(tr("Delete"), tr("There is only one color palette, you can't delete it."));
    alert->button(tr("OK"));
    return alert->show();
  }
  showRow(selectedRow());
  auto alert = make<Alert>(tr("Delete"), tr("Do you want to delete this color palette?"));
  alert->button(tr("Cancel"), Alert::CancelButton);
  alert->button(tr("Delete"), Alert::Destructive, [self = Weak<QuilloraColorPaletteViewController>(this)] {
    if (self) self->removeSelected();
  });
  alert->show();
}

void QuilloraColorPaletteViewController::removeSelected() {
  auto& all = palettes().colors();
  const int index = palettes().index();
  if (index < 0 || index >= int(all.size()) || all.size() < 2) return;
  all.erase(all.begin() + index);
  if (documentColors_ && document()) document()->colors = documentColors_;
  reload();
  // Without colours of the drawing the first palette takes over.
  selectRowAtIndex(documentColors_ ? 0 : 1);
  notify();
}

// Veil and card each for itself: fading the whole screen as one picture costs three times as much.
void QuilloraColorPaletteViewController::setVisible(bool visible) {
  for (auto& part : view().subviews()) part->setAlpha(visible ? 1 : 0);
}

void QuilloraColorPaletteViewController::showIn(View& screen) {
  view().setFrame(screen.bounds());
  {
    NoAnimation none;
    setVisible(false);
  }
  screen.addSubview(viewRef());
  animate({.seconds = kFade}, [this] { setVisible(true); });
}

void QuilloraColorPaletteViewController::dismiss() {
  palettes().write();
  view().setUserInteractionEnabled(false);
  animate(
      {.seconds = kFade}, [this] { setVisible(false); },
      [self = weak_from_this().lock(), this] { view().removeFromSuperview(); });
  if (onDismiss) onDismiss();
}

void QuilloraColorPaletteViewController::notify() {
  auto open = document();
  app().notices.post({"CreateColorPanel",
                      {},
                      {{"sender", QVariant::fromValue<void*>(this)},
                       {"reset", true},
                       {"index0", open ? open->color0Index() : -1},
                       {"index1", open ? open->color1Index() : -1}}});
}
