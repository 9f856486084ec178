#include "ui/tools/layers/layers_panel.h"

#include "document/drawing/current_paper.h"
#include "document/drawing_host.h"
#include "document/engine_images.h"
#include "document/package/memory.h"
#include "engine/engine.h"
#include "kit/controls/alert.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/help/popups/help_popup.h"
#include "ui/tools/layers/layer_options.h"
#include "ui/tools/layers/layer_paper_header.h"
#include "ui/tools/tool_host.h"

namespace {
constexpr double kHeader = 53, kFooter = 52;
constexpr int kFewestLayers = 2;
constexpr double kReading = 2;  // seconds

QuilloraEngineWrapper& bridge() { return QuilloraEngineWrapper::sharedInstance(); }
const LayerSettings& infoOf(int layer) { return bridge().layersInfo()[layer]; }

Orientation shownTurn() {
  const QuilloraView* canvas = toolHost()->quilloraView();
  return canvas ? canvas->orientation() : Orientation::Upright;
}

void refreshCanvas() {
  if (auto* canvas = toolHost()->quilloraView()) canvas->setNeedsDisplay();
}

void setBlend(LayerBlend blend, int layer) {
  if (infoOf(layer).blendMode != BlendMode(blend))
    bridge().setLayerBlendMode(BlendMode(blend), layer);  // no step for nothing
}

void toggleMultiply(int layer) {
  const bool normal = layerBlendOfMode(infoOf(layer).blendMode) == LayerBlend::Normal;
  setBlend(normal ? LayerBlend::Multiply : LayerBlend::Normal, layer);
}

void toggleHidden(int layer) { bridge().setLayerHidden(!infoOf(layer).hidden, layer); }

void toggleAlphaLock(int layer) {
  bridge().dryIfNeeded();  // the lock would cut away the paint that is still wet
  bridge().setLayerAlphaLocked(!infoOf(layer).alphaLocked, layer);
  toolHost()->updateAlphaLockState();
}

// After an undo the layer that was under the slider may be anywhere.
void takeBackTriedOpacity() {
  for (int layer = 0; layer < bridge().numberOfLayers(); ++layer)
    bridge().setLayerOpacity(infoOf(layer).opacity, layer, false);
}

// Bare paper has a picture, but nothing that could be lifted.
bool hasPaint(int layer) {
  return !Engine_IsLayerEmpty(layer) || (layer == bridge().currentLayerIndex() && Engine_NeedsDrying());
}

void flip(int layer) {
  bridge().dryIfNeeded();
  Engine_FlipLayer(layer, !isQuarterTurn(shownTurn()));  // left and right as the user sees them
  refreshCanvas();
}

QSizeF paperShape() {
  const QuilloraView* canvas = toolHost()->quilloraView();
  if (!canvas || canvas->documentSize().isEmpty()) return QuilloraLayerButton::kThumbnail;
  return isQuarterTurn(shownTurn()) ? canvas->documentSize().transposed() : canvas->documentSize();
}

// As it lies on the screen, wet paint included. The answer comes with the canvas's next frame, and has no pixels for an
// empty layer.
void askForPicture(int layer, QSize pixels, std::function<void(const QImage&)> done) {
  const Orientation turn = shownTurn();
  if (isQuarterTurn(turn)) pixels.transpose();
  requestLayerImage(layer, pixels, WetPaint::With,
                    [turn, done = std::move(done)](const QImage& picture) { done(turnImage(picture, turn)); });
  refreshCanvas();
}
}  // namespace

QuilloraLayersViewController::QuilloraLayersViewController(QSizeF size) : size_(size) {
  bridge().layerModified.connect(this, "thumbnail", [this](int layer) { stale_.insert(layer); });
}

void QuilloraLayersViewController::loadView() {
  const double width = size_.width(), listEnd = size_.height() - kFooter;
  list_ = make<LayerListView>(QRectF(0, kHeader, width, listEnd - kHeader));
  list_->delegate = this;
  list_->listDelegate = this;
  auto add = makeIconButton("ql20.plus", {width - 50, 1, 50, 50});
  add->setName("layers.add");
  add->on(Control::UpInside, this, "add", &QuilloraLayersViewController::addLayer);
  paperHeader_ = make<QuilloraLayerPaperHeaderView>(QRectF(0, 0, width, kFooter));
  paperHeader_->tapHandler = [this] {
    if (onChoosePaperColor && mayChange()) onChoosePaperColor();
  };
  footer_ = make<View>(QRectF(0, listEnd, width, kFooter));
  footer_->addSubview(paperHeader_);
  footer_->addSubview(makeHairline({0, 0, width, 1}));

  panel_ = make<View>(QRectF({}, size_));
  dressPanel(*panel_);
  for (const Ref<View>& part : QList<Ref<View>>{list_, makeTitle(tr("Layers"), {16, 0, 180, kHeader - 1}), add,
                                                makeHairline({0, kHeader - 1, width, 1}), footer_})
    panel_->addSubview(part);
  setView(make<QuilloraPassthroughView>(panel_->frame()));
  view().addSubview(panel_);
}

void QuilloraLayersViewController::onViewDidAppear() {
  if (Engine_HasSticker()) bridge().dryIfNeeded();   // what floats is on no layer's picture
  stale_.insert({0, bridge().currentLayerIndex()});  // a paper being tried and wet paint change without a record
  fitHeight(false);
  reload();
  list_->scrollToLayer(bridge().currentLayerIndex(), false);
}

void QuilloraLayersViewController::onViewDidDisappear() {
  list_->cancelDrag();
  NoAnimation none;
  closeOptions();
}

// --- The list ----------------------------------------------------------------------------------------------------

void QuilloraLayersViewController::reload() {
  if (!isViewLoaded() || !view().superview()) return;
  const int count = bridge().numberOfLayers();
  const Orientation turn = shownTurn();
  const int places = bridge().places();
  const bool turned = turn != std::exchange(turn_, turn), moved = places != std::exchange(places_, places);
  if (turned || moved) {  // undone, redone, or another drawing: no index means what it meant
    closeOptions();
    for (int layer = 0; layer < count; ++layer) stale_.insert(layer);
    list_->setCount(count);
  }
  const QColor paper = opaqueColor(CurrentPaper::shared().paperColor());
  paperHeader_->setChosenColor(paper);
  for (int layer = 0; layer < count; ++layer) {
    QuilloraLayerButton& row = list_->row(layer);
    row.setCurrent(layer == bridge().currentLayerIndex());
    row.setPaper(paperShape(), paper);
    row.show(infoOf(layer));
  }
  fitHeight(true);
  updateOptions();
  askForThumbnails();
}

// The options need all the room, however few layers there are.
void QuilloraLayersViewController::fitHeight(bool animated) {
  const double most = size_.height() - kHeader - kFooter;
  const double rows = options_ ? most : std::min(most, bridge().numberOfLayers() * QuilloraLayerButton::kSize.height());
  if (rows == list_->height()) return;
  const auto fit = [&] {
    list_->setFrame({0, kHeader, size_.width(), rows});
    list_->setContentOffset(list_->clamped(list_->contentOffset()));
    footer_->setFrame({0, kHeader + rows, size_.width(), kFooter});
    panel_->setFrame({0, 0, size_.width(), footer_->frame().bottom()});
  };
  if (animated)
    animate({.touches = true}, fit);
  else
    fit();
}

void QuilloraLayersViewController::layerListDidMakeRow(QuilloraLayerButton& row) {
  row.settingsHandler = change([this](int layer) { showOptions(layer); });
  row.blendModeHandler = change(toggleMultiply);
  row.hiddenHandler = change(toggleHidden);
  row.alphaLockHandler = change(toggleAlphaLock);
  row.on(Control::UpInside, this, "select", change([this](int layer) { select(layer); }));
}

// What can't be seen would be in the picture all at once.
bool QuilloraLayersViewController::layerListShouldMerge(int layer, int onto) {
  if (!infoOf(layer).hidden && !infoOf(onto).hidden) return true;
  const QString reason = tr("Hidden layers aren't merged"), remedy = tr("Show the layer first.");
  QuilloraHelpPopup::showFeedbackInView(*toolHost()->userInterfaceView(), reason, remedy, imageNamed("Hidden"),
                                        kReading);
  return false;
}

void QuilloraLayersViewController::layerListDidDrop(int layer, LayerDrop drop) {
  closeOptions();
  if (drop.kind == LayerDrop::Merge) bridge().mergeLayerAtIndex(layer, drop.layer);
  if (drop.kind == LayerDrop::Move) bridge().moveLayerFrom(layer, drop.layer);
  select(drop.kind == LayerDrop::None ? layer : drop.layer);  // put back where it was: a slow tap
  refreshCanvas();
}

// Only of layers that are to be seen and have changed.
void QuilloraLayersViewController::askForThumbnails() {
  QuilloraView* canvas = toolHost()->quilloraView();
  if (!canvas || canvas->documentSize().isEmpty()) return;
  const double scale = app().device.scale;
  const QSizeF pixels = paperShape().scaled(QuilloraLayerButton::kThumbnail * scale, Qt::KeepAspectRatio);
  for (int layer = 0; layer < list_->count(); ++layer) {
    if (!list_->isVisible(layer) || !stale_.erase(layer)) continue;
    askForPicture(layer, pixels.toSize().expandedTo({1, 1}),
                  [self = Weak<QuilloraLayersViewController>(this), row = Weak<QuilloraLayerButton>(&list_->row(layer)),
                   scale](const QImage& picture) {
                    if (row) row->setImage(Image(picture, scale));
                    if (self) self->updateOptions();
                  });
  }
}

// --- Operations --------------------------------------------------------------------------------------------------

// The list follows an undo a moment later; until then its rows may stand for other layers.
bool QuilloraLayersViewController::mayChange() const {
  return !toolHost()->isCanvasBusy() && places_ == bridge().places();
}

std::function<void(View&)> QuilloraLayersViewController::change(std::function<void(int)> operation) {
  return [this, operation = std::move(operation)](View& sender) {
    // A second finger may still lie on a row or sheet that has gone.
    if (!mayChange() || !sender.userInteractionEnabled()) return;
    operation(int(sender.tag()));
    reload();
  };
}

void QuilloraLayersViewController::select(int layer) {
  places_ = bridge().places();  // the rows have gone along
  bridge().setCurrentLayerIndex(layer);
  toolHost()->viewDidChangeLayerIndex(layer);
  toolHost()->updateAlphaLockState();
  reload();
  list_->scrollToLayer(layer, true);
}

// What is made here can be opened again.
bool QuilloraLayersViewController::hasMemoryForLayer() const {
  if (fitsMemory(drawingHost().canvas->documentSize().toSize(), bridge().numberOfLayers() + 1)) return true;
  const auto refusal = make<QuilloraAlertView>(
      tr("Layers"), tr("One more layer would need more memory than this computer has. Delete or merge some first."));
  refusal->button(tr("OK"));
  refusal->show();
  return false;
}

void QuilloraLayersViewController::addLayer() {
  if (!mayChange() || !hasMemoryForLayer()) return;
  const int place = bridge().currentLayerIndex() + 1;
  bridge().addLayer();
  list_->insertRow(place);
  select(place);
}

void QuilloraLayersViewController::deleteLayer(int layer) {
  closeOptions();
  bridge().deleteLayerAtIndex(layer);
  list_->removeRow(layer);
  select(bridge().currentLayerIndex());
}

void QuilloraLayersViewController::duplicateLayer(int layer) {
  closeOptions();
  if (!hasMemoryForLayer()) return;
  bridge().duplicateLayerAtIndex(layer);
  list_->insertRow(layer + 1);
  list_->row(layer + 1).setImage(list_->row(layer).image());
  select(layer + 1);  // otherwise the index of the current layer could mean another one now
}

// The layer floats on the canvas as a cut-out does, until it is laid down.
void QuilloraLayersViewController::transformLayer(int layer) {
  closeOptions();
  bridge().dryIfNeeded();  // first, so that the engine changes its layer at once
  select(layer);
  Engine_CreateStickerFromLayer(layer);
  refreshCanvas();
  toolHost()->popAllBoxAndMenu(true);
}

// --- The options of a layer --------------------------------------------------------------------------------------

void QuilloraLayersViewController::showOptions(int layer) {
  if (options_) return;
  QuilloraHelpPopup::dismissHelpForKey(kHelp, true);
  options_ = QuilloraLayerOptionsView::layerOptionsView(size_);
  options_->setTag(layer);
  options_->closeHandler = [this](auto&) {
    closeOptions();
    fitHeight(true);
  };
  options_->normalHandler = change(std::bind_front(setBlend, LayerBlend::Normal));
  options_->multiplyHandler = change(std::bind_front(setBlend, LayerBlend::Multiply));
  options_->screenHandler = change(std::bind_front(setBlend, LayerBlend::Screen));
  options_->opacityHandler = [this](auto& sheet) { tryOpacity(sheet); };
  options_->notifyOpacityHandler = [this](auto& sheet) { keepOpacity(sheet); };
  options_->hideHandler = change(toggleHidden);
  options_->alphaLockHandler = change(toggleAlphaLock);
  options_->deleteHandler = change([this](int layer) { deleteLayer(layer); });
  options_->transformHandler = change([this](int layer) { transformLayer(layer); });
  options_->duplicateHandler = change([this](int layer) { duplicateLayer(layer); });
  options_->flipHandler = change(flip);
  updateOptions();
  view().addSubview(options_);
  presentOverlay(*options_, {.cancel = [this] { options_->closeHandler(*options_); }, .modal = false});
  options_->setAlpha(0);
  animate({.touches = true}, [this] { options_->setAlpha(1); });
}

void QuilloraLayersViewController::updateOptions() {
  if (!options_ || places_ != bridge().places()) return;
  const int layer = int(options_->tag());
  options_->show(infoOf(layer));
  const Image picture = list_->row(layer).image();
  options_->setTransformable(!picture.isNull() && hasPaint(layer) && !infoOf(layer).hidden);
  options_->setThumbnail(picture, paperShape(), paperHeader_->chosenColor());
  options_->setDeletable(layer > 0 && list_->count() > kFewestLayers);
}

void QuilloraLayersViewController::closeOptions() {
  const auto sheet = std::exchange(options_, nullptr);
  if (!sheet) return;
  withdrawOverlay(*sheet);
  sheet->setUserInteractionEnabled(false);
  if (sheet->isEditingOpacity()) {
    sheet->setHidden(true);  // or it would come back when the finger lifts
    takeBackTriedOpacity();
  }
  const auto fade = [&] {
    sheet->setAlpha(0);
    panel_->setAlpha(1);
  };
  animate({}, fade, [sheet] { sheet->removeFromSuperview(); });
}

// The panel goes with the sheet: it hides a third of the drawing.
void QuilloraLayersViewController::tryOpacity(QuilloraLayerOptionsView& sheet) {
  if (&sheet != options_.get() || !mayChange()) return;
  bridge().setLayerOpacity(sheet.opacity() * 100, int(sheet.tag()), false);
  if (panel_->alpha() > 0) animate(QuilloraLayerOptionsView::kOpacityFade, [this] { panel_->setAlpha(0); });
}

void QuilloraLayersViewController::keepOpacity(QuilloraLayerOptionsView& sheet) {
  if (&sheet != options_.get()) return;
  const int layer = int(sheet.tag());
  if (mayChange()) {
    const bool changed = sheet.opacity() != infoOf(layer).opacity / 100;  // no step for nothing
    bridge().setLayerOpacity(sheet.opacity() * 100, layer, changed);
  } else {
    takeBackTriedOpacity();
  }
  animate(QuilloraLayerOptionsView::kOpacityFade, [this] { panel_->setAlpha(1); });
  reload();
}
