#pragma once
// Everything that stands over the canvas: the tray with its tools, the corner buttons, the colour bar and the layers
// panel. They open, close, make room for each other and get out of the way; what they do is for others to say.

#include "ui/drawing/sticker_bar.h"
#include "ui/drawing/tool_boxes.h"
#include "ui/drawing/tool_dock.h"
#include "ui/tools/colors/color_button.h"
#include "ui/tools/layers/layers_panel.h"

class ScreenControls : public Object, public QuilloraPaletteViewDelegate {
 public:
  struct Actions {
    std::function<void()> undo, redo, openGallery, openPaperPicker, choosePaperColor, cancelSticker, applySticker;
  };
  ScreenControls(QRectF frame, const ToolBoxes& boxes, Actions actions);

  const Ref<View>& userInterfaceView() const { return interface_; }
  ToolDock& dock() { return *dock_; }
  const Ref<QuilloraColorBoxViewController>& colorBar() const { return colorBar_; }
  const Ref<QuilloraColorButtonView>& colorButton() const { return colorButton_; }

  void layOut(bool animated);
  void updateUndoRedoDisplay(bool canRedo);
  void setLayersAndPaperEnabled(bool enabled);
  void showStickerBar(bool shown) { stickerBar_->setShown(shown); }
  void boxDidOpen(DrawingPimmBoxSystemViewController& box, bool open);
  void popAllBoxAndMenu(bool animated);

  void hideAll();               // or brings all back
  void setHidden(bool hidden);  // all but the button that brings them back
  void stepAside();             // for as long as a touch lasts
  void stepBack();              // unless the user had hidden them

 private:
  void buildTray(const ToolBoxes& boxes);
  Ref<DrawingPimmButton> addCornerButton(const char* icon, const char* name, std::function<void()> action);
  bool isColorBarShown() const;
  void toggleColorBar();
  void toggleLayers();
  void closeLayers();

  Ref<View> interface_;
  Ref<QuilloraPaletteView> paletteView_;
  Ref<ToolDock> dock_;
  Ref<QuilloraColorBoxViewController> colorBar_;
  Ref<QuilloraColorButtonView> colorButton_;
  Ref<QuilloraLayersViewController> layers_ = make<QuilloraLayersViewController>();
  Ref<StickerBar> stickerBar_;
  Ref<DrawingPimmButton> hideAllButton_, undoButton_, redoButton_, galleryButton_, layersButton_, paperButton_;
  bool hidden_ = false, steppedAside_ = false;
};
