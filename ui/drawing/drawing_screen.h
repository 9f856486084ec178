#pragma once
// The drawing screen: owns the canvas and the store, and is whom tools, canvas, documents and gallery talk to. Each
// concern is a class of its own; here they are tied together.

#include "document/host.h"
#include "document/quillora_file_manager.h"
#include "ui/canvas/quillora_view.h"
#include "ui/drawing/autosave.h"
#include "ui/drawing/color_state.h"
#include "ui/drawing/messages.h"
#include "ui/drawing/pause_overlay.h"
#include "ui/drawing/preset_loader.h"
#include "ui/drawing/screen_layout.h"
#include "ui/drawing/tool_dock.h"
#include "ui/gallery/host.h"
#include "ui/tools/layers_panel.h"
#include "ui/tools/paper_picker.h"

class DrawingPimmViewController : public Controller,
                                  public ToolHost,
                                  public GalleryHost,
                                  public QuilloraViewDelegate,
                                  public DrawingScreen,
                                  public QuilloraPaletteViewDelegate {
 public:
  DrawingPimmViewController();
  ~DrawingPimmViewController() override;

  // Start: the store and the last drawing follow when the folders are checked and the screen is there. Any number of
  // calls does it once.
  void setIsReadyToInit(bool ready) { readyToInit_ = ready; }
  void initialize();
  bool isInitialized() const { return store_ != nullptr; }
  void viewControllerDidBecomeActive();
  void saveBeforeLeaving();  // the application is left or closed
  void saveInPassing();      // if nobody notices
  QString whyNotSaved() const { return messages_.lastUnread(); }

  // The screen as others see it
  View* screenView() override { return isViewLoaded() ? &view() : nullptr; }
  View* userInterfaceView() override { return interface_.get(); }
  QuilloraView* quilloraView() override { return canvas_.get(); }
  Ref<QuilloraFileManager> fileManager() override { return store_; }
  bool isCanvasBusy() override { return canvas_ && canvas_->state() != QuilloraView::Idle; }
  bool isGalleryOnScreen() override { return gallery_->isOnScreen(); }
  void pauseWithCompletion(std::function<void()> done) override { pause_->pause(std::move(done)); }
  void resumeWithCompletion(std::function<void()> done) override { pause_->resume(std::move(done)); }

  // Brushes
  QString previousPreset() override { return presets_.current().isEmpty() ? QString() : presets_.current().path(); }
  PresetName currentPreset() const { return presets_.current(); }
  void loadPreset(const QString& name, bool modifyColor) override;
  void cantCompletePresetLoading() override { presets_.failed(); }
  void compositeLayersWithMode(int mode) override;
  void cleanAllScreenAndSelectOldTool(bool selectOldTool) override;
  void openEditorForPreset(const QString&) override { showPastelSettingsPopup(); }
  void showPastelSettingsPopup() override;
  void boxWillPush(DrawingPimmBoxSystemViewController& box) override;
  void boxWillPop(DrawingPimmBoxSystemViewController& box) override;
  void popAllBoxAndMenu(bool animated) override;

  // Colours: every change ends in setColor
  ColorComponents color() override { return colors_ ? colors_->color() : ColorComponents{0, 0, 0, 1}; }
  void updateColorWithIndex(int, const ColorComponents& color, const ColorComponents&,
                            const ColorComponents* adjacent) override;
  void colorWasUpdatedByUser() override { colors_->paintAgain(); }
  void eraseColor() override { colors_->erase(); }
  void colorbarWasPinned(bool) override { layOut(true); }
  void resetColorBar() override { colorBar_->resetBox(); }
  int currentColorIndex() const override { return colorBar_->currentColorIndex(); }

  // Undo
  void undo();
  void redo();
  void updateUndoRedoDisplay(bool canRedo) override;

  // Layers
  void viewDidChangeLayerIndex(int layer) override;
  void viewDidChangeIndex(int layer) override { viewDidChangeLayerIndex(layer); }

  // Controls
  void hideAll() override;
  void paletteViewDidHide(QuilloraPaletteView&) override {}

  // Gallery and paper
  void openGallery();  // saves the drawing on the way
  void openFileManagerWithFrame(QRectF canvasFrame, bool animated);
  void closeFileManager() override;
  void openPaperPicker(bool newDrawing) override;
  void closePaperPicker(bool cancelled, std::function<void()> then) override;
  void setPreferredImageOrientation(int orientation) override;
  void presentViewController(Ref<Controller> controller, bool animated) override;
  GalleryScreen& gallery() { return *gallery_; }

  // Documents
  void tell(const Message& message) override { messages_.tell(message); }
  void showProgress(const QString& text, int done, int total) override { messages_.showProgress(text, done, total); }
  QImage currentImage() const override;
  void showFeedback(const QString& title, const QString& icon) override {
    messages_.showFeedback(*interface_, title, icon);
  }

  void loadView() override;
  void viewDidLoad() override;

 protected:
  void onViewDidAppear() override;

 private:
  // The canvas's delegate
  bool viewShouldReceiveTouch(QuilloraView&, Touch&, const TouchEvent&) override;
  bool viewShouldRecognizeLongPressGesture(QuilloraView&) override;
  bool viewShouldDrawATapAtPoint(QuilloraView&, QPointF drawablePixels) override;
  void viewDidDrawAtPoint(QuilloraView&, QPointF) override;
  void viewDidFinishStroke(QuilloraView&) override;
  PresetName viewNeedsEraserPreset(QuilloraView&) override;
  PresetName presetNameOfView(QuilloraView&) override;
  HostHandler loadPresetHandlerOfView(QuilloraView&) override;
  bool viewDidRecognizeUndoGesture(QuilloraView&) override;
  bool viewDidRecognizeRedoGesture(QuilloraView&) override;
  void viewDidPickColor(QuilloraView&, QColor) override;
  void viewDidRecognizeFileManagerGesture(QuilloraView&) override { stepAside(); }
  void viewDidCancelFileManagerGesture(QuilloraView&) override { stepBack(); }
  void viewDidEndFileManagerGesture(QuilloraView&) override { openGallery(); }

  void userDefaultsDidChange();
  void openLastDrawing();
  bool isCanvasCovered();  // by something that is no part of drawing, or left
  bool isStrokeUnderWay() const;
  void refreshAfterUndo();
  bool gesturesUndo() const;
  void toggleColorBar();
  void toggleLayers();
  void closeLayers();
  bool isColorBarShown() const;
  void layOut(bool animated);
  void setControlsHidden(bool hidden);
  void stepAside();  // the controls, for as long as a touch lasts
  void stepBack();   // unless the user had hidden them
  Ref<DrawingPimmButton> cornerButton(const char* icon, const char* name, std::function<void()> action);

  bool readyToInit_ = true, appeared_ = false, active_ = false;
  bool controlsHidden_ = false, steppedAside_ = false, paperShown_ = false;
  Ref<QuilloraFileManager> store_;
  Ref<QuilloraView> canvas_;
  Ref<View> interface_;  // the controls
  Ref<QuilloraBoxContainerView> boxes_;
  Ref<QuilloraPaletteView> palette_;
  Ref<ToolDock> dock_;
  Ref<QuilloraColorBoxViewController> colorBar_;
  std::unique_ptr<ColorState> colors_;
  Ref<QuilloraLayersViewController> layers_;
  Ref<QuilloraPaperPickerViewController> paperPicker_;
  Ref<GalleryScreen> gallery_;
  Ref<PauseOverlay> pause_;
  Ref<Autosave> autosave_;
  Ref<DrawingPimmButton> hideAllButton_, undoButton_, redoButton_, galleryButton_, layersButton_, paperButton_;
  Messages messages_;
  PresetLoader presets_;
};
