#pragma once
// The colour bar at the right edge: one button for each colour of the current palette, the eraser below them and, when
// it is editable, palette and pin above.

#include "services/notices.h"
#include "ui/tools/colors/color_box_base.h"
#include "ui/tools/colors/color_button.h"
#include "ui/tools/colors/color_palettes_screen.h"
#include "ui/tools/colors/pipette.h"

class QuilloraColorBoxViewController : public DrawingPimmColorBoxViewController,
                                       public QuilloraColorPaletteViewControllerDelegate,
                                       public QuilloraColorButtonViewDelegate,
                                       public QuilloraPipetteViewControllerDelegate {
 public:
  QuilloraColorBoxViewController() : QuilloraColorBoxViewController("QuilloraColorBoxViewController") {}

  bool isEditable() const { return editable_; }
  void setEditable(bool editable) { editable_ = editable; }  // before the view is loaded
  double rightMargin() const { return rightMargin_; }        // from the right edge of the screen, on tablets
  void setRightMargin(double margin) { rightMargin_ = margin; }

  Delegate<QuilloraPipetteViewManager> pipetteManager;

  void setColorIndex(int index);  // by code; −1: the stored one, and the bar stays open
  void deselect();                // a colour from outside the palette is in use
  bool isDeselected() const { return deselected_; }
  void showErasing(bool erasing);  // with the brush in use, whichever bar it was chosen in
  void offerEraser();              // to brushes that follow it
  void resetColorPanel() { resetColorPanelAndNotify(true); }
  void editSelectedColor(bool light);
  void addColorFromSelectedColor();
  void pinAsBefore(View& host);  // at the start, when it was pinned the last time
  void pinAsPreferred(View& host);

  static Image colorButtonImageWithColor(const QColor& color);
  static QColor tintForColor(const QColor& color);  // of the mark that lies on it

  // The box system's hooks
  void setFrameSize() override;
  void boxWillAppear() override;
  void boxDidAppear() override;
  void boxWillDisappear() override;
  void loadView() override;
  void needsViewUnload() override;

 protected:
  explicit QuilloraColorBoxViewController(const QString& className);
  int indexOfFirstColor() const override;
  virtual const char* colorIndexKey() const;  // which of a drawing's two colours is this bar's
  bool isGrayscaleColor(int red, int green, int blue) const override;
  ColorComponents harmonicColorForGrey(float) const override { return {}; }  // this bar proposes none
  ColorComponents harmonicColorForColor(float) const override { return {}; }

 private:
  // The view
  Ref<DrawingPimmButton> makeColorButton(int index);
  void coreCreateColorPanel() override;
  void createColorPanel();  // and tells the other bars
  double contentInset() const;
  void updateButtonsFrame();
  void putColorInCenterByIndex(int index, bool animated) override;

  // Choosing
  QColor colorWithIndex(int index) const override;
  void radioButtonsValueChanged(DrawingPimmRadioButtons&) override;
  void setColorFromButton(Button& button, Chooser chooser) override;
  void showSelectedItem() override;
  void onEraseColorButtonClicked();

  // Changing colours
  int writeColorsByAdding(const QColor& color) override;
  void writeColorsByRemovingColorAtIndex(int index) override;
  void longPress(Gesture& press);
  void finalizeAddColor(QuilloraColorPickerViewController::Kind kind);
  void colorPickerWillAddColor(QuilloraColorPickerViewController&) override;
  void colorPickerAcceptedWithColor(QuilloraColorPickerViewController&, const QColor&) override;
  void colorPickerWillDismiss(QuilloraColorPickerViewController&) override;

  // Changing palettes
  void colorPalette();
  void colorPaletteViewControllerWillDismiss(QuilloraColorPaletteViewController&) override;
  void colorPanelChanged(const Notice& notice);
  void resetColorPanelAndNotify(bool notify);

  // The pipette
  void clickOnPipetteButton() override;
  void updateColorButtonView(QuilloraColorButtonView& button) override { colorButtonView_ = &button; }
  void pipetteColorHasBeenSet(const QColor& color) override;

  // Pinning
  void pinColorbar();
  void setPinned(bool pinned, View& host);

  bool editable_ = false, erasing_ = false;
  double rightMargin_ = 0;
  Ref<DrawingPimmButton> eraserButton_, colorPaletteButton_, pinColorbarButton_;
  Weak<QuilloraColorButtonView> colorButtonView_;
  Weak<Button> editedColor_;  // being replaced by the picker
  Ref<QuilloraColorPaletteViewController> paletteScreen_;
};

// A second bar, for the first of two colours that are mixed.
class QuilloraAuxColorBoxViewController : public QuilloraColorBoxViewController {
 public:
  QuilloraAuxColorBoxViewController() : QuilloraColorBoxViewController("QuilloraAuxColorBoxViewController") {}

 protected:
  int indexOfFirstColor() const override { return 1; }
  const char* colorIndexKey() const override { return "index0"; }
};
