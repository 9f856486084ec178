#include "ui/drawing/drawing_screen.h"

#include "document/current_paper.h"
#include "document/quillora_document.h"
#include "engine/engine.h"
#include "kit/animate.h"
#include "services/app.h"
#include "services/info_settings.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/stylus_state.h"
#include "ui/drawing/fill_tap.h"
#include "ui/tools/brush_popup.h"
#include "ui/tools/brush_settings.h"

using Box = DrawingPimmBoxSystemViewController;

namespace {
constexpr double kSlide = 0.5;  // paper picker

QuilloraEngineWrapper& bridge() { return QuilloraEngineWrapper::sharedInstance(); }
}  // namespace

DrawingPimmViewController::DrawingPimmViewController()
    : colorBar_(make<QuilloraColorBoxViewController>()),
      layers_(make<QuilloraLayersViewController>()),
      paperPicker_(make<QuilloraPaperPickerViewController>()),
      gallery_(makeGalleryScreen()) {
  drawingScreen() = this;
  galleryHost() = this;
  drawingHost().screen = this;
  layers_->onChoosePaperColor = [this] { paperPicker_->pickColor(); };
  autosave_ = make<Autosave>(Autosave::Answers{
      .enabled = [] { return QuilloraInfoSettings::shared().autoSave; },
      .busy = [this] { return isCanvasBusy() || !store_ || !store_->isReady(); },
      .blocked = [this] { return isCanvasCovered(); },
      .save = [this] { store_->saveWithSynchronization(false, [this](bool) { autosave_->schedule(); }); }});
}

DrawingPimmViewController::~DrawingPimmViewController() { app().defaults.changed.disconnect(this); }

// --- Building ----------------------------------------------------------------------------------------------------

void DrawingPimmViewController::loadView() {
  const QRectF whole({}, app().device.screen);
  auto root = make<View>(whole);
  root->setBackgroundColor(app().bundle.color("r_background"));
  setView(root);

  canvas_ = make<QuilloraView>(whole);
  interface_ = make<PassThrough>(whole);
  root->addSubview(canvas_);
  root->addSubview(interface_);
  pause_ = make<PauseOverlay>(*root);

  const ScreenLayout place = layoutScreen({.screen = whole.size()});
  boxes_ = make<QuilloraBoxContainerView>(place.boxes);
  palette_ = make<QuilloraPaletteView>(place.palette);
  palette_->delegate = this;
  View& tray = palette_->contentView();
  tray.setBackgroundColor(app().bundle.color("panel"));
  tray.setCornerRadius(10);
  tray.setMaskedCorners(TopRightCorner);
  tray.setShadow({QColor(0, 0, 0, 26), 3, {}});
  dock_ = make<ToolDock>(*palette_, *boxes_);
  auto colorButton = make<QuilloraColorButtonView>(place.colorButton);
  colorButton->on(Control::UpInside, this, "colors", [this] { toggleColorBar(); });
  tray.addSubview(colorButton);
  colors_ = std::make_unique<ColorState>(colorBar_, colorButton);

  interface_->addSubview(boxes_);
  interface_->addSubview(palette_);
  hideAllButton_ = cornerButton("bt.hide", "hideAll", [this] { hideAll(); });
  undoButton_ = cornerButton("bt.undo", "undo", [this] { undo(); });
  redoButton_ = cornerButton("bt.redo", "redo", [this] { redo(); });
  galleryButton_ = cornerButton("bt.gallery", "gallery", [this] { openGallery(); });
  layersButton_ = cornerButton("bt.layers", "layers", [this] { toggleLayers(); });
  paperButton_ = cornerButton("bt.paper", "paper", [this] { openPaperPicker(false); });
  layOut(false);
}

Ref<DrawingPimmButton> DrawingPimmViewController::cornerButton(const char* icon, const char* name,
                                                               std::function<void()> action) {
  auto button = make<DrawingPimmButton>(QRectF(0, 0, 50, 50));
  button->setAddCircle(true);
  button->setImage(imageNamed(icon));
  button->setImage(imageNamed(icon).tinted(app().bundle.color("accent")), Control::Selected);
  button->on(Control::UpInside, this, name, std::move(action));
  interface_->addSubview(button);
  return button;
}

void DrawingPimmViewController::viewDidLoad() {
  QuilloraInfoSettings::shared().read(app());
  DrawingPimmButton::enableSound(QuilloraInfoSettings::shared().playAudio);
  app().defaults.changed.connect(this, "preferences", [this] { userDefaultsDidChange(); });
  QuilloraStylusState::shared().pressureEnabled = true;
  canvas_->quilloraDelegate = this;
  dock_->setUpdater(Delegate<DrawingPimmSettingsUpdater>(this),
                    Delegate<DrawingPimmBoxSystemViewControllerDelegate>(this));
  colorBar_->updater = this;
  colorBar_->delegate = this;
  updateUndoRedoDisplay(false);
}

void DrawingPimmViewController::userDefaultsDidChange() {
  auto& settings = QuilloraInfoSettings::shared();
  const auto before = settings;
  settings.read(app());
  if (settings == before) return;  // most defaults are no preferences
  DrawingPimmButton::enableSound(settings.playAudio);
  updateUndoRedoDisplay(Engine_CanRedo());
}

void DrawingPimmViewController::onViewDidAppear() {
  appeared_ = true;
  initialize();
}

void DrawingPimmViewController::viewControllerDidBecomeActive() {
  active_ = true;
  initialize();
}

void DrawingPimmViewController::initialize() {
  if (store_ || !readyToInit_ || !appeared_ || !active_) return;
  store_ = QuilloraFileManager::fileManager();
  store_->update();
  paperPicker_->setDefault();  // before the last drawing brings its own paper
  dock_->setDefault();
  colorBar_->setDefault();
  colorBar_->pinAsBefore(*interface_);
  openLastDrawing();
  if (auto folder = store_->drawingsFolderAtIndex(store_->currentFolderIndex())) folder->readAhead();  // the gallery's
  autosave_->schedule();  // also for people who never visit the gallery
}

void DrawingPimmViewController::openLastDrawing() {
  store_->resetCurrentDrawingIndex();
  const int index = store_->currentDrawingIndex();
  if (index < 0) return store_->newFile();
  setPreferredImageOrientation(store_->fileDescriptorAtIndex(index).orientation);
  store_->loadAtPath({}, index);  // a drawing that can't be read is followed by a new one
}

void DrawingPimmViewController::saveBeforeLeaving() {
  if (!store_) return;
  messages_.forgetUnread();
  const int task = app().beginBackgroundTask();
  const auto drawing = QuilloraDocument::currentDocument();
  // The gallery has saved it on the way in; if that failed there is something left to save.
  if (drawing && (!isGalleryOnScreen() || drawing->hasChanges())) {
    pause_->setCantPause(true);
    store_->saveWithSynchronization(false);
    pause_->setCantPause(false);
  }
  store_->whenReady([task] { app().endBackgroundTask(task); });  // drawings may be on their way to another folder
}

void DrawingPimmViewController::saveInPassing() {
  if (!store_ || !store_->isReady() || isCanvasBusy() || isCanvasCovered()) return;
  // Saving dries paint and lays down what floats. Whoever only looks something up wants to find it as it was.
  if (Engine_NeedsDrying() || Engine_HasSticker()) return;
  const auto drawing = QuilloraDocument::currentDocument();
  if (drawing && drawing->hasChanges()) store_->saveWithSynchronization(false);
}

// --- Layout ------------------------------------------------------------------------------------------------------

bool DrawingPimmViewController::isColorBarShown() const {
  return Box::currentBox() == colorBar_.get() || Box::isFixedBox(colorBar_.get());
}

void DrawingPimmViewController::layOut(bool animated) {
  const ScreenLayout place = layoutScreen({.screen = app().device.screen, .colorBarShown = isColorBarShown()});
  auto apply = [&] {
    hideAllButton_->setFrame(place.hideAll);
    undoButton_->setFrame(place.undo);
    redoButton_->setFrame(place.redo);
    galleryButton_->setFrame(place.gallery);
    layersButton_->setFrame(place.layers);
    paperButton_->setFrame(place.paper);
    if (layers_->isViewLoaded()) layers_->view().setFrame(place.layersPanel);
  };
  animated ? animate({.touches = true}, apply) : apply();
}

void DrawingPimmViewController::hideAll() {
  // A finger that dragged the bar has decided already; otherwise the button toggles.
  const bool dragged = palette_->animationState() == QuilloraPaletteView::Released;
  setControlsHidden(dragged ? palette_->requiredState() == QuilloraPaletteView::Hidden : !controlsHidden_);
}

void DrawingPimmViewController::setControlsHidden(bool hidden) {
  controlsHidden_ = hidden;
  steppedAside_ = false;
  if (hidden) popAllBoxAndMenu(true);
  hidden ? palette_->hide() : palette_->show();
  hideAllButton_->setImage(imageNamed(hidden ? "bt.show" : "bt.hide"));
  animate({.touches = true}, [&] {
    for (auto& button : {undoButton_, redoButton_, galleryButton_, layersButton_, paperButton_})
      button->setAlpha(hidden ? 0 : 1);
    if (Box::isFixedBox(colorBar_.get())) colorBar_->view().setAlpha(hidden ? 0 : 1);
  });
  if (!hidden) updateUndoRedoDisplay(Engine_CanRedo());
}

void DrawingPimmViewController::stepAside() {
  if (controlsHidden_) return;
  setControlsHidden(true);
  steppedAside_ = true;
}

void DrawingPimmViewController::stepBack() {
  if (steppedAside_) setControlsHidden(false);
}

// --- Brushes -----------------------------------------------------------------------------------------------------

void DrawingPimmViewController::loadPreset(const QString& name, bool modifyColor) {
  presets_.load({name}, canvas_.get(), modifyColor, false);
  colors_->brushDidChange();
}

PresetName DrawingPimmViewController::presetNameOfView(QuilloraView&) {
  presets_.engineHolds(presets_.current());  // a fresh engine loads it by itself
  return presets_.current();
}

PresetName DrawingPimmViewController::viewNeedsEraserPreset(QuilloraView&) {
  return PresetName::fromFile(dock_->box("eraser").currentPreset());
}

HostHandler DrawingPimmViewController::loadPresetHandlerOfView(QuilloraView&) {
  return QuilloraSettings::sharedSettings();
}

void DrawingPimmViewController::compositeLayersWithMode(int mode) {
  QuilloraSettings::sharedSettings()->setCompositingMode(mode);
  Engine_SetStrokeCompositingMode(mode);
}

void DrawingPimmViewController::cleanAllScreenAndSelectOldTool(bool selectOldTool) {
  bridge().dryIfNeeded();
  Engine_EraseLayer(bridge().currentLayerIndex(), 1);
  canvas_->setNeedsDisplay();
  if (selectOldTool) dock_->select(dock_->previousTool());
}

void DrawingPimmViewController::showPastelSettingsPopup() { FullScreenPastelPopupViewController::showIn(*interface_); }

void DrawingPimmViewController::boxWillPush(Box& box) {
  if (&box == colorBar_.get())
    layOut(true);
  else if (&box == &dock_->currentBox())
    dock_->boxDidOpen(true);
}

void DrawingPimmViewController::boxWillPop(Box& box) {
  if (&box == colorBar_.get())
    layOut(true);
  else
    dock_->boxDidOpen(false);
}

void DrawingPimmViewController::popAllBoxAndMenu(bool animated) {
  if (auto* popup = FullScreenPastelPopupViewController::currentViewController()) popup->removeFromScreen();
  Box::popCurrentBoxAnimated(animated);
  closeLayers();
}

// --- Colours -----------------------------------------------------------------------------------------------------

void DrawingPimmViewController::updateColorWithIndex(int, const ColorComponents& color, const ColorComponents&,
                                                     const ColorComponents* adjacent) {
  colors_->set(color, adjacent);
  dock_->setColor(opaqueColor(color));
  if (auto* popup = FullScreenPastelPopupViewController::currentViewController()) popup->colorDidChange();
}

void DrawingPimmViewController::viewDidPickColor(QuilloraView&, QColor picked) {
  if (picked.isValid() && picked.alpha() > 0) colors_->choose(picked);
}

void DrawingPimmViewController::toggleColorBar() {
  if (Box::isFixedBox(colorBar_.get())) return;
  if (Box::currentBox() == colorBar_.get()) return Box::popCurrentBoxAnimated(true);
  closeLayers();
  Box::pushBox(colorBar_, *interface_, int(interface_->subviews().size()), Delegate<DrawingPimmSettingsUpdater>(this),
               true);
}

// --- Undo --------------------------------------------------------------------------------------------------------

bool DrawingPimmViewController::isCanvasCovered() {
  return app().inBackground() || isGalleryOnScreen() || pause_->isPaused() || paperShown_ ||
         paperPicker_->isPickingColor();
}

bool DrawingPimmViewController::isStrokeUnderWay() const {
  const int state = canvas_->state();
  return state != QuilloraView::Idle && state != QuilloraView::Pinch;  // a swipe undoes before its fingers lift
}

void DrawingPimmViewController::undo() {
  if (!Engine_CanUndo() || isStrokeUnderWay() || isCanvasCovered()) return;
  Engine_Undo();
  refreshAfterUndo();
}

void DrawingPimmViewController::redo() {
  if (!Engine_CanRedo() || isStrokeUnderWay() || isCanvasCovered()) return;
  Engine_Redo();
  refreshAfterUndo();
}

void DrawingPimmViewController::refreshAfterUndo() {
  canvas_->display();
  if (canvas_->isCutting()) canvas_->loadCutterIfNeeded();
  bridge().scheduleDry();
}

bool DrawingPimmViewController::gesturesUndo() const {
  const auto& settings = QuilloraInfoSettings::shared();
  return !settings.undoRedoButtons || (canvas_->isPinching() ? settings.enableSwipeToUndo : settings.undoTap);
}

bool DrawingPimmViewController::viewDidRecognizeUndoGesture(QuilloraView&) {
  if (gesturesUndo()) undo();
  return true;
}

bool DrawingPimmViewController::viewDidRecognizeRedoGesture(QuilloraView&) {
  if (gesturesUndo()) redo();
  return true;
}

void DrawingPimmViewController::updateUndoRedoDisplay(bool canRedo) {
  if (!undoButton_) return;
  const bool shown = QuilloraInfoSettings::shared().undoRedoButtons;
  undoButton_->setHidden(!shown);
  undoButton_->imageView().setAlpha(Engine_CanUndo() ? 1 : 0.35);
  redoButton_->setHidden(!shown || !canRedo);
  layers_->reload();
}

// --- Layers ------------------------------------------------------------------------------------------------------

void DrawingPimmViewController::viewDidChangeLayerIndex(int layer) { dock_->box("eraser").updateForIndex(layer); }

void DrawingPimmViewController::toggleLayers() {
  if (layers_->isViewLoaded() && layers_->view().superview()) return closeLayers();
  Box::popCurrentBoxAnimated(true);
  View& panel = layers_->view();
  {
    NoAnimation none;
    interface_->addSubview(layers_->viewRef());
    layOut(false);
    panel.setAlpha(0);
  }
  layersButton_->setSelected(true);
  animate({.seconds = 0.2, .touches = true}, [&] { panel.setAlpha(1); });
}

void DrawingPimmViewController::closeLayers() {
  if (!layersButton_ || !layersButton_->selected()) return;
  layersButton_->setSelected(false);
  animate(
      {.seconds = 0.2}, [&] { layers_->view().setAlpha(0); },
      [this] {
        if (!layersButton_->selected()) layers_->view().removeFromSuperview();
      });
}

// --- Touches on the canvas ---------------------------------------------------------------------------------------

bool DrawingPimmViewController::viewShouldReceiveTouch(QuilloraView&, Touch&, const TouchEvent&) {
  if (!QuilloraDocument::currentDocument() || pause_->isPaused() || isGalleryOnScreen() || app().inBackground())
    return false;
  // With the brush settings open both stay, so that a setting can be tried at once.
  if (app().device.isPhone() || !FullScreenPastelPopupViewController::currentViewController()) popAllBoxAndMenu(true);
  return true;
}

bool DrawingPimmViewController::viewShouldDrawATapAtPoint(QuilloraView& view, QPointF drawablePixels) {
  if (!presets_.current().isFill()) return true;
  fillAtPoint(view, drawablePixels);
  return false;
}

void DrawingPimmViewController::viewDidDrawAtPoint(QuilloraView&, QPointF) {
  if (QuilloraInfoSettings::shared().enableAutoHide) stepAside();
}

void DrawingPimmViewController::viewDidFinishStroke(QuilloraView&) {
  stepBack();
  autosave_->strokeFinished();
}

bool DrawingPimmViewController::viewShouldRecognizeLongPressGesture(QuilloraView&) {
  const QString name = presets_.current().bare;
  for (const char* word : {"smudge", "cutter", "eraser"})
    if (name.contains(word)) return false;
  return QuilloraInfoSettings::shared().enableColorEyedropper;
}

// --- Gallery and paper -------------------------------------------------------------------------------------------

QImage DrawingPimmViewController::currentImage() const {
  const QSize size = (canvas_->documentSize() / 2).toSize();
  if (size.isEmpty()) return {};
  bridge().dryIfNeeded();
  auto picture = std::make_shared<QImage>();
  Engine_GetPreviewRawData(hostAnswer("onPreviewRawDataReady",
                                      [picture, size](Bytes rgba) {
                                        if (rgba && rgba->size() >= size_t(size.width()) * size.height() * 4)
                                          *picture = QImage(rgba->data(), size.width(), size.height(), size.width() * 4,
                                                            QImage::Format_RGBA8888_Premultiplied)
                                                         .copy();
                                      }),
                           size.width(), size.height(), 0, 0);
  Engine_RequestFlush();
  canvas_->display();
  return *picture;
}

void DrawingPimmViewController::openGallery() {
  if (isCanvasBusy() || !store_ || isCanvasCovered()) return;
  galleryEntrySavePending = true;  // otherwise the drawing isn't saved and its picture there is an old one
  const double scale = canvas_->contentScaleFactor();
  const QRectF frame = canvas_->quilloraFrame();
  openFileManagerWithFrame({frame.topLeft() / scale, frame.size() / scale}, true);
}

void DrawingPimmViewController::openFileManagerWithFrame(QRectF canvasFrame, bool animated) {
  popAllBoxAndMenu(animated);
  autosave_->cancel();
  const Image picture = animated ? Image(currentImage(), app().device.scale / 2) : Image();
  gallery_->view().setFrame(view().bounds());
  view().addSubview(gallery_->viewRef());
  gallery_->launchFileManagerWithImage(picture, canvasFrame, animated);
}

void DrawingPimmViewController::closeFileManager() {
  canvas_->resetFrame();
  setControlsHidden(false);
  autosave_->schedule();
}

void DrawingPimmViewController::openPaperPicker(bool newDrawing) {
  if (isCanvasBusy() || std::exchange(paperShown_, true)) return;
  popAllBoxAndMenu(true);
  View& sheet = paperPicker_->view();
  paperPicker_->storeState(newDrawing);
  const QRectF place = view().bounds();
  {
    NoAnimation none;
    sheet.setFrame(place.translated(0, place.height()));
    view().addSubview(paperPicker_->viewRef());
    paperPicker_->prepareAnimationToOpen();
  }
  animate({.seconds = kSlide}, [&] { sheet.setFrame(place); });
  paperPicker_->animateToOpen();
}

void DrawingPimmViewController::closePaperPicker(bool cancelled, std::function<void()> then) {
  if (!cancelled && isGalleryOnScreen()) {
    store_->newFile();
    gallery_->cleanAndClose();
  }
  if (then) then();
  paperShown_ = false;
  auto sheet = paperPicker_->viewRef();
  animate(
      {.seconds = kSlide}, [&] { sheet->setFrame(view().bounds().translated(0, view().height())); },
      [this, sheet] {
        if (!paperShown_) sheet->removeFromSuperview();  // it may be on its way back
      });
  if (!isGalleryOnScreen()) autosave_->schedule();
}

void DrawingPimmViewController::setPreferredImageOrientation(int orientation) {
  // The tablet's interface lies down, so a drawing is shown as it is or upside down.
  canvas_->setTransform(orientation == 1 ? QTransform().rotate(180) : QTransform());
}

void DrawingPimmViewController::presentViewController(Ref<Controller> controller, bool animated) {
  present(std::move(controller), Presentation::OverFullScreen, animated);
}
