#pragma once
// What every colour bar is: a radio group of colour buttons whose choice is remembered across starts and reported to
// the updater, and which hands over to the colour picker and back. A subclass builds the buttons and knows the colours.

#include "ui/common/button.h"
#include "ui/help/decks/help_view.h"
#include "ui/tools/box_system.h"
#include "ui/tools/colors/color_picker.h"

class DrawingPimmColorBoxViewController : public DrawingPimmBoxSystemViewController,
                                          public DrawingPimmRadioButtonsDelegate,
                                          public QuilloraColorPickerViewControllerDelegate {
 public:
  QColor currentColor() const { return colorWithIndex(lastSelectedTool); }
  int currentColorIndex() const { return lastSelectedTool; }
  int numberOfColors() const;
  void resetBox();  // the chosen colour comes into view
  void onHelpButtonClicked() { showHelpDeck("help.colors"); }

  // One is open at a time, whichever bar it belongs to.
  QuilloraColorPickerViewController* colorPicker() const { return picker_.get(); }
  static bool isColorPickerOpen() { return bool(barOfPicker()); }
  static void cancelColorPicker();

  // The box system's hooks
  bool setDefault() override;
  void boxWillAppear() override { putColorInCenterByIndex(lastSelectedTool, false); }
  void viewDidLoad() override;
  void needsViewUnload() override;

 protected:
  // Who selects a button. Only the user's choice closes the bar, and not while it only starts the picker.
  enum class Chooser { User, UserForPicker, Code };

  // Each class of bar remembers its choice under its own name.
  explicit DrawingPimmColorBoxViewController(const QString& className);

  virtual void coreCreateColorPanel() = 0;  // builds the buttons and their group
  virtual int indexOfFirstColor() const = 0;
  virtual QColor colorWithIndex(int index) const = 0;
  virtual void putColorInCenterByIndex(int index, bool animated) = 0;
  virtual void setColorFromButton(Button& button, Chooser chooser) = 0;
  virtual void showSelectedItem() = 0;                       // on the selected button, if its colour is in use
  virtual int writeColorsByAdding(const QColor& color) = 0;  // answers where it is afterwards
  virtual void writeColorsByRemovingColorAtIndex(int index) = 0;

  // A colour is reported together with one that goes well with it.
  virtual bool isGrayscaleColor(int red, int green, int blue) const { return red == green && green == blue; }
  virtual ColorComponents harmonicColorForGrey(float /*0 to 1*/) const { return {0, 0, 0, 1}; }
  virtual ColorComponents harmonicColorForColor(float /*hue, radians*/) const { return {0, 0, 0, 1}; }

  void storeLastSelectedTool(int index);
  void checkLastSelectedTool();  // an index that doesn't fit the palette gives way to the first colour
  void reportColor(int index);
  Button* selectButton(int index);  // in the group, and tells nobody; none in an empty palette
  void chooseColor(int index, Chooser chooser);
  void colorHasBeenSet();

  void pushColorPicker(Ref<QuilloraColorPickerViewController> picker);
  void popColorPicker();
  void colorPickerWillDismiss(QuilloraColorPickerViewController&) override { popColorPicker(); }

  Ref<DrawingPimmRadioButtons> colorButtons_;
  Ref<ImageView> selectedItem_;  // the mark over the chosen button
  bool needsAnimation_ = false;  // of the next resetBox()
  bool deselected_ = false;      // the colour in use is none of the bar's

 private:
  static Weak<DrawingPimmColorBoxViewController>& barOfPicker();
  ColorComponents harmonicColor(const QColor& color) const;

  const QString selectionKey_;
  Ref<QuilloraColorPickerViewController> picker_;
};
