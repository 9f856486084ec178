#pragma once
// Everything that stands over the canvas: the tray with its tools, the corner buttons, the colour bar and the layers
// panel. They open, close, make room for each other and get out of the way; what they do is for others to say.

#include "screens/drawing/controls/more_menu.h"
#include "screens/drawing/screen_layout.h"
#include "screens/drawing/tools/quick_sizes.h"
#include "screens/drawing/tools/tool_boxes.h"
#include "screens/drawing/tools/tool_dock.h"
#include "ui/canvas/import/placing_bar.h"
#include "ui/tools/colors/color_button.h"
#include "ui/tools/layers/layers_panel.h"
#include "ui/tools/palette_view.h"

class ScreenControls : public Object, public QuilloraPaletteViewDelegate {
 public:
  struct Actions {
    std::function<void()> undo, redo, openGallery, choosePaperColor, cancelSticker, applySticker;
    std::function<MenuRows()> moreMenuRows;  // asked each time the menu opens
    std::function<void(View& button)> stylus;
  };
  ScreenControls(QRectF frame, const ToolBoxes& boxes, Actions actions);

  const Ref<View>& userInterfaceView() const { return interface_; }
  ToolDock& dock() { return *dock_; }
  const Ref<QuilloraColorBoxViewController>& colorBar() const { return colorBar_; }
  const Ref<QuilloraColorButtonView>& colorButton() const { return colorButton_; }
  QuickSizesView* quickSizes() const { return quickSizes_.get(); }  // of a phone

  void layOut(bool animated);
  void updateUndoRedoDisplay(bool canRedo);
  void setLayersEnabled(bool enabled) { layersButton_->setEnabled(enabled); }
  void showStickerBar(bool shown);
  void showStylusButton(bool shown) { stylusButton_->setHidden(!shown); }
  View& guideBars() { return *guideBars_; }
  const View& moreButton() const { return *moreButton_; }
  void setMixingPanel(Ref<View> panel);  // or none
  void setOriginal(Ref<View> picture);   // or none
  void toggleColorBar();
  void openLayers() {
    if (layersButton_->enabled() && !layersButton_->selected()) toggleLayers();
  }
  void boxDidOpen(DrawingPimmBoxSystemViewController& box, bool open);
  void popAllBoxAndMenu(bool animated);
  bool isPanelOpen() const;  // of those that it closes
  bool isMenuOpen() const;   // layers or "…"

  void hideAll();                 // or brings all back
  void setHidden(bool hidden);    // all but the button that brings them back
  void setPlacing(bool placing);  // while something is being placed all of them leave
  void stepAside();               // for as long as a touch lasts
  void stepBack();                // unless the user had hidden them

 private:
  ScreenLayout layout() const;
  void buildTray(const ToolBoxes& boxes);
  void furnishTablet(const ScreenLayout& place);
  void furnishPhone(const ScreenLayout& place);
  void takeButtonsIntoDock();
  void showGuideBars();
  void paletteViewDidBecomeVisible(QuilloraPaletteView&) override;
  Ref<DrawingPimmButton> addCornerButton(const char* icon, const char* name, std::function<void()> action);
  bool isColorBarShown() const;
  void toggleLayers();
  void closeLayers();
  void toggleMoreMenu(const MenuRows& rows);
  void closeMoreMenu();

  Ref<View> interface_;
  Ref<QuilloraPaletteView> paletteView_;
  Ref<View> phoneDock_;  // none on a tablet
  Ref<QuickSizesView> quickSizes_;
  Ref<ToolTray> tray_;
  Ref<ToolDock> dock_;
  Ref<QuilloraColorBoxViewController> colorBar_;
  Ref<QuilloraColorButtonView> colorButton_;
  Ref<View> mixingPanel_, original_;
  Ref<QuilloraLayersViewController> layers_;
  Ref<MoreMenu> moreMenu_;  // while it is open
  Ref<PlacingBar> stickerBar_;
  Ref<View> guideBars_;
  Ref<DrawingPimmButton> stylusButton_;
  Ref<DrawingPimmButton> hideAllButton_, undoButton_, redoButton_, galleryButton_, layersButton_, moreButton_;
  bool hidden_ = false, steppedAside_ = false;
};
