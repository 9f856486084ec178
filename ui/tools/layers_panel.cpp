#include "ui/tools/layers_panel.h"

#include "document/current_paper.h"
#include "engine/engine.h"
#include "kit/animate.h"
#include "services/app.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"
#include "ui/common/button.h"
#include "ui/tools/host.h"
#include "ui/tools/layer_button.h"
#include "ui/tools/layer_options.h"

namespace {
QuilloraEngineWrapper& bridge() { return QuilloraEngineWrapper::sharedInstance(); }
QColor color(const char* name) { return app().bundle.color(name); }
constexpr double kRow = QuilloraLayerButton::kSize.height();
}  // namespace

QuilloraLayersViewController::QuilloraLayersViewController() {
  bridge().layerModified.connect(this, "thumbnail", [this](int layer) { stale_.insert(layer); });
}
QuilloraLayersViewController::~QuilloraLayersViewController() { bridge().layerModified.disconnect(this); }

bool QuilloraLayersViewController::busy() const { return drawingScreen()->isCanvasBusy(); }
int QuilloraLayersViewController::rowOfLayer(int layer) const { return int(rows_.size()) - 1 - layer; }

void QuilloraLayersViewController::loadView() {
  auto panel = make<View>(QRectF({}, kSize));
  panel->setBackgroundColor(color("panel"));
  panel->setCornerRadius(10);
  panel->setShadow({QColor(0, 0, 0, 26), 3, {}});

  auto title = make<Label>(QRectF(16, 0, 180, 52));
  title->setFont(systemFont(17, 600));
  title->setText(tr("Layers"));
  addButton_ = make<DrawingPimmButton>(QRectF(250, 1, 50, 50));
  addButton_->setAddCircle(false);
  addButton_->setImage(imageNamed("ql20.plus"));
  addButton_->on(Control::UpInside, this, "add", [this] { addLayer(); });
  list_ = make<ScrollView>(QRectF(0, kHeader, kSize.width(), kSize.height() - kHeader - kFooter));
  list_->setClipsToBounds(true);
  dropLine_ = make<View>(QRectF(0, 0, kSize.width(), 3));
  dropLine_->setBackgroundColor(color("accent"));
  dropLine_->setHidden(true);
  dropLine_->setUserInteractionEnabled(false);

  auto paper = make<Control>(QRectF(0, kSize.height() - kFooter, kSize.width(), kFooter));
  paperColor_ = make<View>(QRectF(16, 12, 38, 28));
  paperColor_->setCornerRadius(5);
  paperColor_->setBorderColor(QColor(0, 0, 0, 36));
  paperColor_->setBorderWidth(1);
  auto paperLabel = make<Label>(QRectF(66, 0, 160, kFooter));
  paperLabel->setText(tr("Paper"));
  auto chevron = make<ImageView>(QRectF(265, 16, 20, 20));
  chevron->setImage(imageNamed("fm.bt.next"));
  for (const Ref<View>& view : QList<Ref<View>>{paperColor_, paperLabel, chevron}) {
    view->setUserInteractionEnabled(false);
    paper->addSubview(view);
  }
  paper->on(Control::Down, this, "dim", [](Control& row) { row.setAlpha(0.5); });
  paper->on(Control::UpInside | Control::UpOutside | Control::Cancel, this, "undim",
            [](Control& row) { row.setAlpha(1); });
  paper->on(Control::UpInside, this, "paper", [this] {
    if (onChoosePaperColor && !busy()) onChoosePaperColor();
  });

  auto hairline = [&](double y) {
    auto line = make<View>(QRectF(0, y, kSize.width(), 1));
    line->setBackgroundColor(color("line"));
    return line;
  };
  for (const Ref<View>& view :
       QList<Ref<View>>{list_, title, addButton_, hairline(52), paper, hairline(kSize.height() - kFooter)})
    panel->addSubview(view);
  setView(panel);
}

void QuilloraLayersViewController::onViewDidAppear() {
  for (int layer = 0; layer < bridge().numberOfLayers(); ++layer) stale_.insert(layer);
  reload();
}

// --- The list ----------------------------------------------------------------------------------------------------

void QuilloraLayersViewController::reload() {
  if (!isViewLoaded() || !view().superview()) return;
  const int count = bridge().numberOfLayers();
  if (count != rows_.size()) {
    for (auto& row : rows_) row->removeFromSuperview();
    rows_.clear();
    thumbnails_.clear();
    for (int layer = 0; layer < count; ++layer) {
      rows_ << makeRow(layer);
      stale_.insert(layer);
    }
    list_->addSubview(dropLine_);
    placeRows();
  }
  for (int layer = 0; layer < count; ++layer) updateRow(layer);
  const auto& paper = CurrentPaper::shared().paperColor;
  paperColor_->setBackgroundColor(QColor::fromRgbF(paper[0], paper[1], paper[2]));
  updateOptions();
  askForThumbnails();
}

void QuilloraLayersViewController::placeRows() {
  list_->setContentSize({kSize.width(), kRow * rows_.size()});
  for (int layer = 0; layer < rows_.size(); ++layer)
    rows_[layer]->setFrame({0, kRow * rowOfLayer(layer), kSize.width(), kRow});
}

Ref<QuilloraLayerButton> QuilloraLayersViewController::makeRow(int layer) {
  auto row = make<QuilloraLayerButton>();
  row->setTag(layer);
  auto guarded = [this](auto change) {
    return [this, change](QuilloraLayerButton& row) {
      if (!busy()) change(int(row.tag()));
    };
  };
  row->settingsHandler = guarded([this](int layer) { showOptions(layer); });
  row->blendModeHandler = guarded([this](int layer) {
    const int mode = bridge().layerBlendModeAtIndex(layer);
    bridge().setLayerBlendMode(mode == 0 ? 1 : 0, layer);
    reload();
  });
  row->hiddenHandler = guarded([this](int layer) {
    bridge().setLayerHidden(!bridge().isLayerHiddenAtIndex(layer), layer);
    reload();
  });
  row->alphaLockHandler = guarded([this](int layer) {
    bridge().setLayerAlphaLocked(!bridge().isLayerAlphaLockedAtIndex(layer), layer);
    drawingScreen()->updateAlphaLockState();
    reload();
  });
  row->on(Control::UpInside, this, "select", [this](Control& row) { select(int(row.tag())); });

  auto press = make<LongPress>();
  press->minimumPressDuration = 0.25;
  press->on(this, "drag",
            [this](Gesture& gesture) { dragLayer(gesture, static_cast<QuilloraLayerButton&>(*gesture.view())); });
  row->addGestureRecognizer(press);
  list_->addSubview(row);
  return row;
}

void QuilloraLayersViewController::updateRow(int layer) {
  auto& row = *rows_[layer];
  row.setCurrent(layer == bridge().currentLayerIndex());
  row.show(bridge().layerBlendModeAtIndex(layer), bridge().isLayerHiddenAtIndex(layer),
           bridge().isLayerAlphaLockedAtIndex(layer), bridge().layerOpacityAtIndex(layer));
}

void QuilloraLayersViewController::askForThumbnails() {
  QuilloraView* canvas = drawingScreen()->quilloraView();
  if (!canvas || canvas->documentSize().isEmpty()) return;
  const double scale = app().device.scale;
  const QSize size =
      canvas->documentSize().scaled(QuilloraLayerButton::kThumbnail * scale, Qt::KeepAspectRatio).toSize();
  const QRectF visible = list_->bounds();
  bool asked = false;
  for (auto stale = stale_.begin(); stale != stale_.end();) {
    const int layer = *stale;
    if (layer < rows_.size() && !rows_[layer]->frame().intersects(visible)) {
      ++stale;
      continue;
    }
    stale = stale_.erase(stale);
    if (layer < 0 || layer >= rows_.size()) continue;
    asked = true;
    Engine_GetLayerCurrentRawData(
        layer,
        hostAnswer("onLayerRawDataReady",
                   [self = Weak<QuilloraLayersViewController>(this), size, scale](int layer, Bytes rgba) {
                     if (!self || layer >= self->rows_.size()) return;
                     QImage picture;
                     if (rgba && rgba->size() >= size_t(size.width()) * size.height() * 4)
                       picture = QImage(rgba->data(), size.width(), size.height(), size.width() * 4,
                                        QImage::Format_RGBA8888_Premultiplied)
                                     .copy();
                     self->thumbnails_[layer] = Image(picture, scale);
                     self->rows_[layer]->setImage(self->thumbnails_[layer]);
                   }),
        size.width(), size.height(), 1);
  }
  if (asked) canvas->setNeedsDisplay();
}

// --- Operations --------------------------------------------------------------------------------------------------

void QuilloraLayersViewController::currentLayerChanged() {
  drawingScreen()->viewDidChangeLayerIndex(bridge().currentLayerIndex());
  reload();
}

void QuilloraLayersViewController::select(int layer) {
  if (busy()) return;
  bridge().setCurrentLayerIndex(layer);
  currentLayerChanged();
}

void QuilloraLayersViewController::addLayer() {
  if (busy()) return;
  const int above = bridge().currentLayerIndex() + 1;
  bridge().addLayer();
  select(above);
}

void QuilloraLayersViewController::showOptions(int layer) {
  if (!options_) {
    options_ = QuilloraLayerOptionsView::layerOptionsView();
    auto with = [this](auto change) {
      return [this, change](QuilloraLayerOptionsView& sheet) {
        if (busy()) return;
        change(int(sheet.tag()));
        reload();
      };
    };
    options_->closeHandler = [this](auto&) { closeOptions(); };
    options_->normalHandler = with([](int layer) { bridge().setLayerBlendMode(0, layer); });
    options_->multiplyHandler = with([](int layer) { bridge().setLayerBlendMode(1, layer); });
    options_->screenHandler = with([](int layer) { bridge().setLayerBlendMode(2, layer); });
    options_->opacityHandler = [](auto& sheet) {
      bridge().setLayerOpacity(sheet.opacity() * 100, int(sheet.tag()), false);
    };
    options_->notifyOpacityHandler = [this](auto& sheet) {
      bridge().setLayerOpacity(sheet.opacity() * 100, int(sheet.tag()), true);
      reload();
    };
    options_->hideHandler =
        with([](int layer) { bridge().setLayerHidden(!bridge().isLayerHiddenAtIndex(layer), layer); });
    options_->alphaLockHandler = with([](int layer) {
      bridge().setLayerAlphaLocked(!bridge().isLayerAlphaLockedAtIndex(layer), layer);
      drawingScreen()->updateAlphaLockState();
    });
    options_->deleteHandler = with([this](int layer) {
      closeOptions();
      bridge().deleteLayerAtIndex(layer);
      currentLayerChanged();
    });
    options_->duplicateHandler = with([this](int layer) {
      closeOptions();
      bridge().duplicateLayerAtIndex(layer);
      select(layer + 1);
    });
    options_->flipHandler = with([](int layer) {
      bridge().dryIfNeeded();
      Engine_FlipLayer(layer, 1);
      if (auto* canvas = drawingScreen()->quilloraView()) canvas->setNeedsDisplay();
    });
    options_->transformHandler = with([this](int layer) {
      closeOptions();
      select(layer);
      bridge().dryIfNeeded();
      Engine_CreateStickerFromLayer(layer);
      if (auto* canvas = drawingScreen()->quilloraView()) canvas->setNeedsDisplay();
    });
    view().addSubview(options_);
    options_->setAlpha(0);
    animate({}, [this] { options_->setAlpha(1); });
  }
  options_->setTag(layer);
  updateOptions();
}

void QuilloraLayersViewController::updateOptions() {
  if (!options_) return;
  const int layer = int(options_->tag());
  if (layer >= bridge().numberOfLayers()) return closeOptions();  // undone while its options were open
  if (auto picture = thumbnails_.find(layer); picture != thumbnails_.end()) options_->setThumbnail(picture->second);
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

QuilloraLayersViewController::Drop QuilloraLayersViewController::dropAt(int dragged, double y) const {
  const double at = std::clamp(y / kRow, 0.0, double(rows_.size()));
  const double inRow = at - std::floor(at);
  const int row = int(at);
  // The middle of the layer right below: they become one.
  if (dragged > 0 && row == rowOfLayer(dragged - 1) && inRow > 0.3 && inRow < 0.7 && rows_.size() > 2)
    return {Drop::Merge, dragged - 1};
  int gap = int(std::round(at));               // counted from the top
  gap = std::min(gap, int(rows_.size()) - 1);  // never below the bottom layer
  const int above = int(rows_.size()) - gap;   // layers below the gap
  const int target = above > dragged ? above - 1 : above;
  return target == dragged ? Drop{} : Drop{Drop::Move, target};
}

void QuilloraLayersViewController::dragLayer(Gesture& gesture, QuilloraLayerButton& row) {
  const int layer = int(row.tag());
  const double y = gesture.locationInView(list_.get()).y();
  switch (gesture.state()) {
    case Gesture::Began:
      if (layer == 0 || busy()) {  // the bottom layer stays
        gesture.setEnabled(false);
        gesture.setEnabled(true);
        return;
      }
      list_->bringSubviewToFront(&row);
      row.selected();
      return;
    case Gesture::Changed: {
      const Drop drop = dropAt(layer, y);
      row.setCenter({row.center().x(), y});
      for (int other = 0; other < rows_.size(); ++other)
        drop.kind == Drop::Merge&& other == drop.layer ? rows_[other]->merged() : rows_[other]->unmerged();
      dropLine_->setHidden(drop.kind != Drop::Move);
      if (drop.kind == Drop::Move) {
        const int place = drop.layer > layer ? rowOfLayer(drop.layer) : rowOfLayer(drop.layer) + 1;
        dropLine_->setFrame({0, kRow * place - 1.5, kSize.width(), 3});
        list_->bringSubviewToFront(dropLine_.get());
      }
      return;
    }
    case Gesture::Ended:
      finishDrag(layer, dropAt(layer, y));
      break;
    default:
      break;
  }
  if (layer >= rows_.size() || rows_[layer].get() != &row) return;
  dropLine_->setHidden(true);
  for (auto& other : rows_) other->unmerged();
  row.unselected();
  animate({}, [this] { placeRows(); });
}

void QuilloraLayersViewController::finishDrag(int dragged, Drop drop) {
  if (drop.kind == Drop::None || busy()) return;
  if (drop.kind == Drop::Merge)
    bridge().mergeLayerAtIndex(dragged, drop.layer);
  else
    bridge().moveLayerFrom(dragged, drop.layer);
  for (int layer = 0; layer < bridge().numberOfLayers(); ++layer) stale_.insert(layer);
  select(drop.layer);
}
