#pragma once
// The colour bar at the right edge: one button for each colour of the current palette, the eraser below them, palette
// and pin above. The bar of the mixing panel is the same without palette and pin.

#include "services/notices.h"
#include "ui/common/button.h"
#include "ui/tools/box_system.h"
#include "ui/tools/color_picker.h"

class QuilloraColorButtonView;
class QuilloraColorPaletteViewController;

class QuilloraColorBoxViewController : public DrawingPimmBoxSystemViewController,
                                       public DrawingPimmRadioButtonsDelegate,
                                       public QuilloraColorPickerViewControllerDelegate {
 public:
  explicit QuilloraColorBoxViewController(bool editable = true, const QString& className = kClassName);
  static constexpr const char* kClassName = "QuilloraColorBoxViewController";

  bool isEditable() const { return editable_; }
  double rightMargin = 0;  // from the right edge of the screen, on tablets

  QColor currentColor() const { return colorWithIndex(lastSelectedTool); }
  int currentColorIndex() const { return lastSelectedTool; }
  int numberOfColors() const;
  void setColorIndex(int index);  // by code; −1: the stored one, and the bar stays open
  void deselect();                // a colour from outside the palette is in use
  void resetBox();
  void resetColorPanel();
  void editSelectedColor(bool light);
  void addColorFromSelectedColor();
  void pinAsBefore(View& host);  // at the start, when it was pinned the last time

  static Image colorButtonImageWithColor(const QColor& color);
  static QColor tintForColor(const QColor& color);

  // The box system's hooks
  bool setDefault() override;
  void setFrameSize() override;
  void boxWillAppear() override;
  void boxDidDisappear() override { state_ = Idle; }
  void loadView() override;
  void viewDidLoad() override;
  void needsViewUnload() override;

 protected:
  virtual int indexOfFirstColor() const;
  virtual const char* colorIndexKey() const;

 private:
  enum BoxState { Idle = 0, Picking = 1, ByCode = 3 };

  QColor colorWithIndex(int index) const;
  int writeColorsByAdding(const QColor& color, int replaced = -1);  // its place
  QString selectionKey() const;
  void store(int index);
  int storedSelection() const;
  void readLastSelectedTool();
  void checkLastSelectedTool();
  void reportColor(int index);

  void createButtons();
  void createColorPanel();  // and tells the other bar
  void resetColorPanelAndNotify(bool notify);
  void colorPanelChanged(const Notice& notice);
  double contentInsetTop() const;
  void putColorInCenterByIndex(int index, bool animated);
  void select(int index);
  void mark(const View& button, const QColor& tint);

  void radioButtonsValueChanged(DrawingPimmRadioButtons&) override;
  void setColorFromButton(Button& button, double delay = 0);
  void colorHasBeenSet(bool byTap);
  void onEraseColorButtonClicked();
  void longPress(Button& button);
  void colorPalette();
  void pinColorbar();

  void openPicker(bool light);
  void colorPickerUpdatedWithColor(QuilloraColorPickerViewController&, const QColor&, bool) override {}
  void colorPickerWillAddColor(QuilloraColorPickerViewController&) override { editedColor_ = nullptr; }
  void colorPickerAcceptedWithColor(QuilloraColorPickerViewController&, const QColor&) override;
  void colorPickerWillDismiss(QuilloraColorPickerViewController&) override;

  const bool editable_;
  const QString className_;
  BoxState state_ = Idle;
  bool notified_ = false, needsAnimation_ = false, tellsScreen_ = false;
  Ref<DrawingPimmRadioButtons> colorButtons_;
  Ref<DrawingPimmButton> eraserButton_, colorPaletteButton_, pinColorbarButton_;
  Ref<ImageView> selectedItem_;  // the mark over the chosen button
  Weak<Button> editedColor_;     // being replaced by the picker
  Ref<QuilloraColorPickerViewController> picker_;
  Ref<QuilloraColorPaletteViewController> paletteScreen_;
};

// In the mixing panel.
class QuilloraAuxColorBoxViewController : public QuilloraColorBoxViewController {
 public:
  QuilloraAuxColorBoxViewController() : QuilloraColorBoxViewController(false, "QuilloraAuxColorBoxViewController") {}

 protected:
  int indexOfFirstColor() const override { return 1; }
  const char* colorIndexKey() const override { return "index0"; }
};
