#include "ui/canvas/engine_wrapper.h"

#include <QImage>
#include <QLoggingCategory>
#include <algorithm>

#include "document/drawing/current_paper.h"
#include "document/drawing/quillora_document.h"
#include "engine/engine.h"
#include "services/app.h"
#include "services/desktop/desktop.h"
#include "services/info_settings.h"
#include "ui/canvas/quillora_view.h"

namespace {

// The history is silent unless asked for: QT_LOGGING_RULES="quillora.layers.debug=true"
Q_LOGGING_CATEGORY(log, "quillora.layers", QtInfoMsg)

constexpr const char* kTimeConstantKey = "DEFAULT_TIME_CONSTANT_KEY";
constexpr double kNoticeable = 0.15;  // seconds of drying that deserve an overlay

QuilloraViewDelegate& screen() {
  static QuilloraViewDelegate nobody;
  auto* view = QuilloraView::currentView();
  return view && view->quilloraDelegate ? *view->quilloraDelegate : nobody;
}

Bytes bytesOf(const QByteArray& data) { return data.isNull() ? Bytes() : makeBytes(data.constData(), data.size()); }

}  // namespace

// The engine keeps its listener; the bridge may go before it.
struct QuilloraEngineWrapper::Listener : HostReceiver {
  explicit Listener(QuilloraEngineWrapper* bridge) : bridge(bridge) {}
  Weak<QuilloraEngineWrapper> bridge;

  HostMethods hostMethods() override {
    return {{"onUndoStackStackEvent", this, &Listener::onUndoStackStackEvent},
            {"onUndoStackUndoEvent", this, &Listener::onUndoStackUndoEvent},
            {"onUndoStackRedoEvent", this, &Listener::onUndoStackRedoEvent},
            {"onUndoStackUnstackEvent", this, &Listener::onUndoStackUnstackEvent}};
  }
  void onUndoStackStackEvent(std::string record) {
    if (!bridge) return;
    qCDebug(log, "%s %s", __func__, record.c_str());
    ++bridge->stackedEvents_;
    markModified(bridge->mirror_.touchedBy(UndoRecord(record)));
    bridge->updateViewController();
  }
  void onUndoStackUndoEvent(std::string record) {
    if (!bridge) return;
    qCDebug(log, "%s %s", __func__, record.c_str());
    follow(UndoRecord(record), &LayerMirror::undo);
  }
  void onUndoStackRedoEvent(std::string record) {
    if (!bridge) return;
    qCDebug(log, "%s %s", __func__, record.c_str());
    follow(UndoRecord(record), &LayerMirror::redo);
  }
  void onUndoStackUnstackEvent(std::string record) {
    if (!bridge) return;
    qCDebug(log, "%s %s", __func__, record.c_str());
    if (bridge->stackedEvents_ > 0) --bridge->stackedEvents_;
    bridge->updateViewController();
  }
  void markModified(const QList<int>& layers) {
    if (auto document = QuilloraDocument::currentDocument())
      document->modifiedLayers.insert(layers.begin(), layers.end());
    for (int layer : layers) bridge->layerModified(layer);
  }
  void follow(const UndoRecord& record, void (LayerMirror::*change)(const UndoRecord&)) {
    (bridge->mirror_.*change)(record);
    if (record.kind == UndoRecord::Paper) CurrentPaper::shared().followEngine();
    QList<int> all;
    for (int i = 0; i < bridge->numberOfLayers(); ++i) all.append(i);
    markModified(all);
    bridge->updateViewController();
  }
};

QuilloraEngineWrapper::QuilloraEngineWrapper()
    : listener_(std::make_shared<Listener>(this)), maskEnabled_(QuilloraInfoSettings::shared().smartBorders) {
  configureNumberOfLayers(2);
  const QVariant stored = app().defaults.value(kTimeConstantKey);
  setDefaultTimeConstant(stored.isValid() ? stored.toFloat() : 0.03f);
  drawingHost().layers = this;
}

QuilloraEngineWrapper::~QuilloraEngineWrapper() = default;

QuilloraEngineWrapper& QuilloraEngineWrapper::sharedInstance() { return app().shared<QuilloraEngineWrapper>(); }

void QuilloraEngineWrapper::setDefaultTimeConstant(float seconds) {
  defaultTimeConstant_ = seconds;
  app().defaults.set(kTimeConstantKey, seconds);
  Engine_SetDefaultTimeConstant(seconds);
}

void QuilloraEngineWrapper::setReady(bool ready) {
  if (ready == ready_) return;
  if (auto* view = QuilloraView::currentView(); ready && view) {
    auto& delegate = view->quilloraDelegate;
    if (const PresetName preset = delegate->presetNameOfView(*view); !preset.isEmpty())
      Engine_LoadPreset(preset.path().toStdString(), delegate->loadPresetHandlerOfView(*view));
  }
  if (ready) Engine_SetUndoListener(listener_);
  ready_ = ready;
}

void QuilloraEngineWrapper::refreshCanvas(bool atOnce) {
  auto* view = QuilloraView::currentView();
  if (!view) return;
  if (atOnce)
    view->display();
  else
    view->setNeedsDisplay();
}

// Runs inside the engine's frame: nothing may dry or draw here.
void QuilloraEngineWrapper::updateViewController() {
  if (currentLayerIndex_ >= numberOfLayers()) {
    currentLayerIndex_ = std::max(0, numberOfLayers() - 1);
    Engine_SetCurrentLayerIndex(currentLayerIndex_);
  }
  updateUndoRedoDisplay();
}

void QuilloraEngineWrapper::updateUndoRedoDisplay() {
  loop().after(0.05, this, "updateUndoRedoDisplay", [this] {
    // Nothing can be undone while a stroke is drawn: told now, the buttons would flicker between quick strokes.
    if (auto* view = QuilloraView::currentView(); view && view->state() != QuilloraView::Idle)
      return updateUndoRedoDisplay();
    screen().updateUndoRedoDisplay(Engine_CanRedo());
  });
}

// --- Layers ---------------------------------------------------------------------------------------------------------

bool QuilloraEngineWrapper::valid(int index, const char* operation) const {
  if (mirror_.contains(index)) return true;
  qCWarning(log, "%s : layer index out of bounds : %d - %d layers", operation, index, numberOfLayers());
  return false;
}

void QuilloraEngineWrapper::configureNumberOfLayers(int count) {
  if (count < 1) qCWarning(log, "%s : WARNING - min nb of layers = 2, configuration request for %d", __func__, count);
  setLayersInfo(LayerMirror(std::max(count, 1)));
}

void QuilloraEngineWrapper::setLayersInfo(const LayerMirror& layers) {
  mirror_ = layers;
  for (int layer = 0; layer < numberOfLayers(); ++layer) layerModified(layer);
}

void QuilloraEngineWrapper::setCurrentLayerIndex(int index) {
  index = std::max(0, std::min(index, numberOfLayers() - 1));
  if (index == currentLayerIndex_) return;
  currentLayerIndex_ = index;
  dryIfNeededWithCompletion([index] { Engine_SetCurrentLayerIndex(index); });
}

bool QuilloraEngineWrapper::isLayerHiddenAtIndex(int index) const {
  return valid(index, __func__) && mirror_[index].hidden;
}
bool QuilloraEngineWrapper::isLayerAlphaLockedAtIndex(int index) const {
  return valid(index, __func__) && mirror_[index].alphaLocked;
}
double QuilloraEngineWrapper::layerOpacityAtIndex(int index) const {
  return valid(index, __func__) ? mirror_[index].opacity : 1;
}
BlendMode QuilloraEngineWrapper::layerBlendModeAtIndex(int index) const {
  return valid(index, __func__) ? mirror_[index].blendMode : BlendMode::Normal;
}

void QuilloraEngineWrapper::setLayerHidden(bool hidden, int index, bool refresh) {
  if (!valid(index, __func__)) return;
  mirror_[index].hidden = hidden;
  Engine_SetLayerHidden(index, hidden);
  if (refresh) refreshCanvas();
}

void QuilloraEngineWrapper::setLayerAlphaLocked(bool locked, int index, bool refresh) {
  if (!valid(index, __func__)) return;
  mirror_[index].alphaLocked = locked;
  Engine_SetLayerAlphaLocked(index, locked);
  if (refresh) refreshCanvas();
}

void QuilloraEngineWrapper::setLayerBlendMode(BlendMode mode, int index, bool refresh) {
  if (!valid(index, __func__)) return;
  mirror_[index].blendMode = mode;
  Engine_SetLayerCompositingMode(index, int(mode));
  if (refresh) refreshCanvas();
}

void QuilloraEngineWrapper::setLayerOpacity(double percent, int index, bool notify, bool refresh) {
  if (!valid(index, __func__)) return;
  if (notify) {
    // The undo step leads back to the value before the slider moved.
    Engine_SetLayerOpacity(index, 0, float(mirror_[index].opacity / 100));
    mirror_[index].opacity = percent;
  }
  Engine_SetLayerOpacity(index, notify, float(percent / 100));
  if (refresh) refreshCanvas();
}

void QuilloraEngineWrapper::addLayer() {
  dryIfNeeded();
  const int top = numberOfLayers(), place = currentLayerIndex_ + 1;
  mirror_.insert(place);
  if (place == top) {
    Engine_AddLayer(1);
  } else {
    Engine_OpenUndoGroup();
    Engine_AddLayer(1);
    Engine_MoveLayer(top, place);
    Engine_CloseUndoGroup();
  }
  refreshCanvas();
}

void QuilloraEngineWrapper::duplicateLayerAtIndex(int index) {
  if (!valid(index, __func__)) return;
  dryIfNeeded();
  mirror_.insert(index + 1, LayerInfo(mirror_[index]));
  Engine_DuplicateLayer(index);
  refreshCanvas();
}

void QuilloraEngineWrapper::deleteLayerAtIndex(int index) {
  dryIfNeeded();
  if (index == 0 || !valid(index, __func__)) return;
  mirror_.remove(index);
  Engine_DeleteLayer(index);
  refreshCanvas();
  setCurrentLayerIndex(currentLayerIndex_ - (index < currentLayerIndex_ ? 1 : 0));
}

void QuilloraEngineWrapper::mergeLayerAtIndex(int first, int second) {
  dryIfNeeded();
  if (first == 0 || first == second || !valid(first, __func__) || !valid(second, __func__)) return;
  Engine_MergeLayers(first, second);
  mirror_.merge(first, second);
}

void QuilloraEngineWrapper::moveLayerFrom(int from, int to) {
  if (from == to || !valid(from, __func__) || !valid(to, __func__)) return;
  dryIfNeeded();
  qCDebug(log, "%s current : %d - destination : %d", __func__, from, to);
  Engine_MoveLayer(from, to);
  refreshCanvas();
  mirror_.move(from, to);
}

// --- Drying ---------------------------------------------------------------------------------------------------------

void QuilloraEngineWrapper::dryIfNeeded() {
  if (!ready_) return;
  const bool needsDrying = Engine_NeedsDrying();
  if (!needsDrying && !Engine_HasSticker()) return;
  const bool darkens = needsDrying && Engine_WillDarkenEdges();
  const double start = loop().now();
  if (needsDrying)
    Engine_Dry();
  else
    Engine_CommitSticker();
  Engine_RequestFlush();
  refreshCanvas(true);
  if (darkens) lastDarkening_ = loop().now() - start;
}

void QuilloraEngineWrapper::dryIfNeededWithCompletion(std::function<void()> done) {
  const bool slow = ready_ && lastDarkening_ > kNoticeable && Engine_NeedsDrying() && Engine_WillDarkenEdges();
  if (!slow) {
    dryIfNeeded();
    if (done) done();
    return;
  }
  screen().pauseWithCompletion([self = Weak<QuilloraEngineWrapper>(this), done = std::move(done)] {
    if (self) self->dryIfNeeded();
    screen().resumeWithCompletion([done] {
      if (done) done();
    });
  });
}

void QuilloraEngineWrapper::scheduleDry() {
  const double delay = Engine_GetDryAutoTimer();
  if (delay <= 0) return;
  // Only paint whose edges darken dries by itself; other paint stays wet until something needs it dry.
  loop().after(delay, this, "scheduledDry", [this] {
    if (Engine_WillDarkenEdges()) dryIfNeeded();
  });
}

void QuilloraEngineWrapper::cancelScheduledDry() { loop().cancel(this, "scheduledDry"); }

void QuilloraEngineWrapper::resetUndoStack() { Engine_ResetUndoStack(); }

// --- Mask -----------------------------------------------------------------------------------------------------------

void QuilloraEngineWrapper::sendMask() {
  if (!maskPixels_.isNull())
    Engine_SetMaskPixels(maskEnabled_ ? bytesOf(maskPixels_) : Bytes());
  else  // a guide switches the mask on for its own sake
    Engine_SetMaskFileName(maskEnabled_ && QuilloraInfoSettings::shared().smartBorders ? maskFileName_.toStdString()
                                                                                       : std::string());
}

void QuilloraEngineWrapper::setMaskEnabled(bool enabled) {
  if (enabled == maskEnabled_) return;
  maskEnabled_ = enabled;
  if (!maskPixels_.isNull() || !maskFileName_.isEmpty()) sendMask();
}

void QuilloraEngineWrapper::setMaskFileName(const QString& name) {
  if (maskPixels_.isNull() && name == maskFileName_) return;
  maskPixels_ = {};
  maskFileName_ = name;
  sendMask();
}

void QuilloraEngineWrapper::setMaskPixels(const QByteArray& pixels) {
  if (pixels.isNull() && maskPixels_.isNull()) return;
  maskPixels_ = pixels;
  if (pixels.isNull()) Engine_SetMaskPixels({});
  if (!pixels.isNull() || !maskFileName_.isEmpty()) sendMask();
}

// --- Sticker --------------------------------------------------------------------------------------------------------

void QuilloraEngineWrapper::copyStickerToPasteBoard() {
  Engine_GetStickerPNG(hostAnswer("onStickerPNGReady", [](Bytes png) {
    QImage image;
    if (!png || !image.loadFromData(png->data(), int(png->size()), "PNG")) return;
    desktop().copyImage(image);
    screen().showFeedback(tr("Copied"), "overlay.Copy");
  }));
  refreshCanvas();
}

void QuilloraEngineWrapper::explainHiddenPaint() {
  constexpr const char* kIcon = "Hidden";
  if (currentLayerIndex_ >= 0 && isLayerHiddenAtIndex(currentLayerIndex_))
    screen().showFeedback(tr("This layer is hidden"), kIcon);
}

void QuilloraEngineWrapper::applySticker() {
  // The engine answers 1 while the sticker lies where it was lifted.
  const bool unmoved = Engine_HasSticker() && Engine_HasStickerMoved() == 1;
  if (unmoved && QuilloraInfoSettings::shared().playAudio) app().sounds->play("wind.40", "aiff");
  Engine_CommitSticker();
}
