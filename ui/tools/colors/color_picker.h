#pragma once
// The sheet in which a colour is mixed: saturation across, brightness up, the hue strip below.

#include "kit/controller.h"
#include "kit/controls/control.h"
#include "ui/tools/colors/color_hue_selector.h"

class QuilloraColorPickerViewController;

struct QuilloraColorPickerViewControllerDelegate {
  virtual ~QuilloraColorPickerViewControllerDelegate() = default;
  // `stack` once for each gesture, at its first change: whoever records undo steps records one.
  virtual void colorPickerUpdatedWithColor(QuilloraColorPickerViewController&, const QColor&, bool /*stack*/) {}
  virtual void colorPickerAcceptedWithColor(QuilloraColorPickerViewController&, const QColor&) {}
  virtual void colorPickerWillAddColor(QuilloraColorPickerViewController&) {}
  virtual void colorPickerWillDismiss(QuilloraColorPickerViewController&) {}  // removes the view
};

class QuilloraColorPickerViewController : public Controller, public QuilloraColorPickerHueSelectorDelegate {
 public:
  enum Kind { Plain, Light, CancelModify };  // beside Cancel: OK; Modify; Add and Modify
  explicit QuilloraColorPickerViewController(Kind kind = Plain) : kind_(kind) {}

  Delegate<QuilloraColorPickerViewControllerDelegate> delegate;
  // Otherwise what lies behind the sheet can be touched, too.
  bool coversScreen = false;
  void setupWithColor(const QColor& color);
  void takeColor(const QColor& color);  // as if it had been mixed here
  QColor color() const;
  double height() const { return sheet_->height(); }
  void showIn(View& screen);  // slides up from the edge
  void removeFromScreen();    // and back; its delegate hears nothing any more
  void loadView() override;

 private:
  class Field;
  void selectorHueDidChange(QuilloraColorPickerHueSelector&) override;
  void addSwatches();
  void addButtons();
  void showColor(const QColor& color);
  void changed(bool first);
  void accept();
  void close();

  const Kind kind_;
  QColor start_ = Qt::black;
  double saturation_ = 0, brightness_ = 0;
  Ref<View> sheet_;
  Ref<Field> field_;
  Ref<QuilloraColorPickerHueSelector> hues_;
  Ref<View> newColor_;
  Ref<Control> oldColor_;
};
