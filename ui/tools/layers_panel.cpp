#include "ui/tools/layers_panel.h"

#include "document/current_paper.h"
#include "engine/engine.h"
#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/look.h"
#include "ui/tools/host.h"
#include "ui/tools/layer_button.h"
#include "ui/tools/layer_options.h"

namespace {
QuilloraEngineWrapper& bridge() { return QuilloraEngineWrapper::sharedInstance(); }
constexpr double kRow = QuilloraLayerButton::kSize.height();
constexpr double kEdge = 44;  // a row that is dragged this near to the list's edge scrolls it

void refreshCanvas() {
  if (auto* canvas = drawingScreen()->quilloraView()) canvas->setNeedsDisplay();
}
void toggleHidden(int layer) { bridge().setLayerHidden(!bridge().isLayerHiddenAtIndex(layer), layer); }
void toggleAlphaLock(int layer) {
  bridge().setLayerAlphaLocked(!bridge().isLayerAlphaLockedAtIndex(layer), layer);
  drawingScreen()->updateAlphaLockState();
}
}  // namespace

LayerDrop layerDropAt(int layers, int dragged, double middle) {
  constexpr double mergeUntil = 0.6;  // of the row below; further down the dragged layer passes it
  const int row = layers - 1 - dragged, over = std::clamp(int(std::floor(middle)), 0, layers - 1);
  const bool passes = middle >= row + 1 + mergeUntil && dragged > 1;
  if (dragged == 0 || over == row) return {};
  if (over == row + 1 && !passes) return layers > 2 ? LayerDrop{LayerDrop::Merge, dragged - 1} : LayerDrop{};
  const int target = std::max(1, layers - 1 - over);
  return target == dragged ? LayerDrop{} : LayerDrop{LayerDrop::Move, target};
}

QuilloraLayersViewController::QuilloraLayersViewController() {
  bridge().layerModified.connect(this, "thumbnail", [this](int layer) { stale_.insert(layer); });
}
bool QuilloraLayersViewController::busy() const { return drawingScreen()->isCanvasBusy(); }

void QuilloraLayersViewController::loadView() {
  const double width = kSize.width(), listEnd = kSize.height() - kFooter;
  auto panel = make<View>(QRectF({}, kSize));
  dressPanel(*panel);
  list_ = make<ButtonScrollView>(QRectF(0, kHeader, width, listEnd - kHeader));
  list_->delegate = this;
  auto add = makeIconButton("ql20.plus", {250, 1, 50, 50});
  add->on(Control::UpInside, this, "add", &QuilloraLayersViewController::addLayer);

  auto paper = make<Control>(QRectF(0, listEnd, width, kFooter));
  paperColor_ = make<View>(QRectF(16, 12, 38, 28));
  paperColor_->setCornerRadius(5);
  paperColor_->setBorderColor(QColor(0, 0, 0, 36));
  paperColor_->setBorderWidth(1);
  paperColor_->setUserInteractionEnabled(false);
  auto label = make<Label>(QRectF(66, 0, 160, kFooter));
  label->setText(tr("Paper"));
  auto next = make<ImageView>(QRectF(265, 16, 20, 20));
  next->setImage(imageNamed("fm.bt.next"));
  next->setAlpha(0.5);
  for (const Ref<View>& part : QList<Ref<View>>{paperColor_, label, next}) paper->addSubview(part);
  paper->highlightedChanged.connect(this, "dim", [row = paper.get()] { row->setAlpha(row->highlighted() ? 0.5 : 1); });
  paper->on(Control::UpInside, this, "paper", [this] {
    if (onChoosePaperColor && !busy()) onChoosePaperColor();
  });

  for (const Ref<View>& part :
       QList<Ref<View>>{list_, makeTitle(tr("Layers"), {16, 0, 180, kHeader - 1}), add,
                        makeHairline({0, kHeader - 1, width, 1}), paper, makeHairline({0, listEnd, width, 1})})
    panel->addSubview(part);
  setView(panel);
}

void QuilloraLayersViewController::onViewDidAppear() {
  stale_.insert({0, bridge().currentLayerIndex()});  // a paper being tried and wet paint change without a record
  reload();
  showLayer(bridge().currentLayerIndex(), false);
}

void QuilloraLayersViewController::onViewDidDisappear() {
  endDrag(false);
  if (auto sheet = std::exchange(options_, nullptr)) sheet->removeFromSuperview();
}

// --- The list ----------------------------------------------------------------------------------------------------

void QuilloraLayersViewController::reload() {
  if (!isViewLoaded() || !view().superview()) return;
  const int count = bridge().numberOfLayers();
  if (count != rows_.size()) {  // undone, redone, or another drawing
    endDrag(false);
    Rows rows = rows_.first(std::min<qsizetype>(count, rows_.size()));
    while (rows.size() < count) rows << makeRow();
    arrange(rows, false);
    for (int layer = 0; layer < count; ++layer) stale_.insert(layer);
  }
  for (int layer = 0; layer < count; ++layer) updateRow(layer);
  paperColor_->setBackgroundColor(opaqueColor(CurrentPaper::shared().paperColor));
  updateOptions();
  askForThumbnails();
}

void QuilloraLayersViewController::arrange(Rows rows, bool animated) {
  const Rows before = std::exchange(rows_, std::move(rows));
  {
    NoAnimation none;
    for (int layer = 0; layer < rows_.size(); ++layer) {
      auto& row = rows_[layer];
      row->setTag(layer);
      if (before.contains(row)) continue;
      row->setFrame({0, kRow * (rows_.size() - 1 - layer), kSize.width(), kRow});
      row->setAlpha(animated ? 0 : 1);
      list_->insertSubviewAtIndex(row, 0);  // the others slide away over it
    }
  }
  auto change = [&] {
    for (auto& row : rows_) row->setAlpha(1);
    for (auto& row : before)
      if (!rows_.contains(row)) row->setAlpha(0);
    placeRows();
  };
  auto removeGone = [before, now = rows_] {
    for (auto& row : before)
      if (!now.contains(row)) row->removeFromSuperview();
  };
  if (animated) return animate({.touches = true}, change, removeGone);
  change();
  removeGone();
}

void QuilloraLayersViewController::placeRows() {
  list_->setContentSize({kSize.width(), kRow * rows_.size()});
  // While a layer is dragged the others make room where it would go.
  QList<Row*> order;
  for (auto& row : rows_) order.prepend(row.get());
  if (drag_ && drag_->drop.kind == LayerDrop::Move)
    order.move(rows_.size() - 1 - drag_->row->tag(), rows_.size() - 1 - drag_->drop.layer);
  for (int place = 0; place < order.size(); ++place)
    if (!drag_ || order[place] != drag_->row.get()) order[place]->setCenter({kSize.width() / 2, kRow * (place + 0.5)});
}

Ref<QuilloraLayerButton> QuilloraLayersViewController::makeRow() {
  auto row = make<Row>();
  row->settingsHandler = change([this](int layer) { showOptions(layer); });
  row->blendModeHandler =
      change([](int layer) { bridge().setLayerBlendMode(bridge().layerBlendModeAtIndex(layer) == 0 ? 1 : 0, layer); });
  row->hiddenHandler = change(toggleHidden);
  row->alphaLockHandler = change(toggleAlphaLock);
  row->on(Control::UpInside, this, "select", [this](Control& row) { select(int(row.tag())); });

  auto press = make<LongPress>();
  press->minimumPressDuration = 0.25;
  press->on(this, "drag", [this](Gesture& gesture) { dragLayer(gesture, static_cast<Row&>(*gesture.view())); });
  row->addGestureRecognizer(press);
  return row;
}

void QuilloraLayersViewController::updateRow(int layer) {
  rows_[layer]->setCurrent(layer == bridge().currentLayerIndex());
  rows_[layer]->show(bridge().layerBlendModeAtIndex(layer), bridge().isLayerHiddenAtIndex(layer),
                     bridge().isLayerAlphaLockedAtIndex(layer), bridge().layerOpacityAtIndex(layer));
}

void QuilloraLayersViewController::showLayer(int layer, bool animated) {
  if (layer >= 0 && layer < rows_.size())
    list_->scrollRectToVisible({0, kRow * (rows_.size() - 1 - layer), kSize.width(), kRow}, animated);
}

// Only of layers that are to be seen and have changed.
void QuilloraLayersViewController::askForThumbnails() {
  QuilloraView* canvas = drawingScreen()->quilloraView();
  if (!canvas || canvas->documentSize().isEmpty()) return;
  const double scale = app().device.scale;
  const QSize size =
      canvas->documentSize().scaled(QuilloraLayerButton::kThumbnail * scale, Qt::KeepAspectRatio).toSize();
  const QRectF visible = list_->bounds();
  for (int layer = 0; layer < rows_.size(); ++layer) {
    if (!rows_[layer]->frame().intersects(visible) || !stale_.erase(layer)) continue;
    auto show = [self = Weak<QuilloraLayersViewController>(this), row = Weak<Row>(rows_[layer]), size, scale](
                    int, Bytes rgba) {
      if (!self || !row) return;
      QImage picture;  // none: the layer is empty
      if (rgba && rgba->size() >= size_t(size.width()) * size.height() * 4)
        picture =
            QImage(rgba->data(), size.width(), size.height(), size.width() * 4, QImage::Format_RGBA8888_Premultiplied)
                .copy();
      row->setImage(Image(picture, scale));
      if (self->options_ && self->options_->tag() == row->tag()) self->options_->setThumbnail(row->image());
    };
    Engine_GetLayerCurrentRawData(layer, hostAnswer("onLayerRawDataReady", show), size.width(), size.height(), 1);
    canvas->setNeedsDisplay();
  }
}

// --- Operations --------------------------------------------------------------------------------------------------

std::function<void(View&)> QuilloraLayersViewController::change(std::function<void(int)> operation) {
  return [this, operation = std::move(operation)](View& sender) {
    if (busy()) return;
    operation(int(sender.tag()));
    reload();
  };
}

void QuilloraLayersViewController::select(int layer) {
  if (busy()) return;
  bridge().setCurrentLayerIndex(layer);
  drawingScreen()->viewDidChangeLayerIndex(bridge().currentLayerIndex());
  reload();
}

void QuilloraLayersViewController::addLayer() {
  if (busy()) return;
  const int place = bridge().currentLayerIndex() + 1;
  bridge().addLayer();
  Rows rows = rows_;
  rows.insert(place, makeRow());
  arrange(rows, true);
  select(place);
  showLayer(place, true);
}

void QuilloraLayersViewController::deleteLayer(int layer) {
  closeOptions();
  bridge().deleteLayerAtIndex(layer);
  Rows rows = rows_;
  rows.removeAt(layer);
  arrange(rows, true);
  select(bridge().currentLayerIndex());
}

void QuilloraLayersViewController::duplicateLayer(int layer) {
  closeOptions();
  bridge().duplicateLayerAtIndex(layer);
  Rows rows = rows_;
  rows.insert(layer + 1, makeRow());
  rows[layer + 1]->setImage(rows[layer]->image());
  arrange(rows, true);
  select(layer + 1);  // otherwise the index of the current layer could mean another one now
  showLayer(layer + 1, true);
}

// --- The options of a layer --------------------------------------------------------------------------------------

void QuilloraLayersViewController::showOptions(int layer) {
  if (options_) return;
  options_ = QuilloraLayerOptionsView::layerOptionsView();
  options_->setTag(layer);
  auto blend = [&](int mode) { return change([mode](int layer) { bridge().setLayerBlendMode(mode, layer); }); };
  options_->closeHandler = [this](auto&) { closeOptions(); };
  options_->normalHandler = blend(0);
  options_->multiplyHandler = blend(1);
  options_->screenHandler = blend(2);
  options_->opacityHandler = [this](auto& sheet) {
    const int layer = int(sheet.tag());
    bridge().setLayerOpacity(sheet.opacity() * 100, layer, false);
    rows_[layer]->setOpacity(bridge().isLayerHiddenAtIndex(layer), sheet.opacity());
  };
  options_->notifyOpacityHandler = [this](auto& sheet) {
    bridge().setLayerOpacity(sheet.opacity() * 100, int(sheet.tag()), true);
    reload();
  };
  options_->hideHandler = change(toggleHidden);
  options_->alphaLockHandler = change(toggleAlphaLock);
  options_->deleteHandler = change([this](int layer) { deleteLayer(layer); });
  options_->duplicateHandler = change([this](int layer) { duplicateLayer(layer); });
  options_->flipHandler = change([](int layer) {
    bridge().dryIfNeeded();
    Engine_FlipLayer(layer, 1);
    refreshCanvas();
  });
  options_->transformHandler = change([this](int layer) {
    closeOptions();
    select(layer);
    bridge().dryIfNeeded();
    Engine_CreateStickerFromLayer(layer);
    refreshCanvas();
  });
  updateOptions();
  view().addSubview(options_);
  options_->setAlpha(0);
  animate({}, [this] { options_->setAlpha(1); });
}

void QuilloraLayersViewController::updateOptions() {
  if (!options_) return;
  const int layer = int(options_->tag());
  if (layer >= rows_.size()) return closeOptions();  // undone while its options were open
  options_->setThumbnail(rows_[layer]->image());
  options_->showBlendMode(bridge().layerBlendModeAtIndex(layer));
  options_->showHidden(bridge().isLayerHiddenAtIndex(layer));
  options_->showAlphaLocked(bridge().isLayerAlphaLockedAtIndex(layer));
  options_->setDeletable(layer > 0 && bridge().numberOfLayers() > 2);
  options_->setOpacity(bridge().layerOpacityAtIndex(layer) / 100);
}

void QuilloraLayersViewController::closeOptions() {
  auto sheet = std::exchange(options_, nullptr);
  if (!sheet) return;
  sheet->setUserInteractionEnabled(false);
  animate(
      {}, [&] { sheet->setAlpha(0); }, [sheet] { sheet->removeFromSuperview(); });
}

// --- Dragging ----------------------------------------------------------------------------------------------------

void QuilloraLayersViewController::dragLayer(Gesture& gesture, Row& row) {
  switch (gesture.state()) {
    case Gesture::Began:
      if (row.tag() == 0 || busy() || drag_) {  // the bottom layer stays
        gesture.setEnabled(false);
        gesture.setEnabled(true);
        return;
      }
      drag_ = Drag{rows_[row.tag()], &gesture, row.center().y() - gesture.locationInView(list_.get()).y(), {}};
      list_->bringSubviewToFront(&row);
      row.selected();
      return scrollAtEdges();
    case Gesture::Changed:
      return moveDraggedRow();
    default:
      if (drag_ && drag_->gesture == &gesture) endDrag(gesture.state() == Gesture::Ended);
  }
}

void QuilloraLayersViewController::moveDraggedRow() {
  if (!drag_) return;
  const double y = drag_->gesture->locationInView(list_.get()).y() + drag_->grab;
  drag_->row->setCenter({drag_->row->center().x(), y});
  const LayerDrop drop = layerDropAt(int(rows_.size()), int(drag_->row->tag()), y / kRow);
  if (drop == std::exchange(drag_->drop, drop)) return;
  for (auto& row : rows_) drop.kind == LayerDrop::Merge && row->tag() == drop.layer ? row->merged() : row->unmerged();
  animate({.seconds = 0.2, .touches = true}, [this] {
    drag_->row->setAlpha(drag_->drop.kind == LayerDrop::Merge ? 0.75 : 1);
    placeRows();
  });
}

void QuilloraLayersViewController::scrollAtEdges() {
  if (!drag_) return;
  const double y = drag_->gesture->locationInView(list_.get()).y() - list_->contentOffset().y();
  const double beyond = std::min(0.0, y - kEdge) + std::max(0.0, y - list_->height() + kEdge);
  const QPointF offset = list_->clamped(list_->contentOffset() + QPointF(0, std::clamp(beyond, -kEdge, kEdge) / 5));
  if (offset != list_->contentOffset()) {
    list_->setContentOffset(offset);
    moveDraggedRow();
  }
  loop().after(1 / 60.0, this, "scroll", [this] { scrollAtEdges(); });
}

void QuilloraLayersViewController::endDrag(bool drop) {
  if (!drag_) return;
  const Drag drag = *std::exchange(drag_, std::nullopt);
  loop().cancel(this, "scroll");
  for (auto& row : rows_) row->unmerged();
  if (!drop) {  // called off, maybe by somebody else
    drag.gesture->setEnabled(false);
    drag.gesture->setEnabled(true);
  }
  const int from = int(drag.row->tag()), to = drag.drop.layer;
  const auto kind = drop && !busy() ? drag.drop.kind : LayerDrop::None;
  Rows rows = rows_;
  if (kind == LayerDrop::Merge) {
    bridge().mergeLayerAtIndex(from, to);
    rows.removeAt(from);  // it fades away as it is
  } else {
    drag.row->unselected();
  }
  if (kind == LayerDrop::None) return arrange(rows, true);
  if (kind == LayerDrop::Move) {
    bridge().moveLayerFrom(from, to);
    rows.move(from, to);
  }
  arrange(rows, true);
  select(to);
  showLayer(to, true);
}
