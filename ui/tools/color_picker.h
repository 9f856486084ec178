#pragma once
// The sheet in which a colour is mixed: saturation across, brightness up, the hue strip below.

#include "kit/control.h"
#include "kit/controller.h"
#include "kit/gesture.h"

class QuilloraColorPickerViewController;

struct QuilloraColorPickerViewControllerDelegate {
  virtual ~QuilloraColorPickerViewControllerDelegate() = default;
  // `stack` once for each gesture, at its first change: whoever records undo steps records one.
  virtual void colorPickerUpdatedWithColor(QuilloraColorPickerViewController&, const QColor&, bool /*stack*/) {}
  virtual void colorPickerAcceptedWithColor(QuilloraColorPickerViewController&, const QColor&) {}
  virtual void colorPickerWillAddColor(QuilloraColorPickerViewController&) {}
  virtual void colorPickerWillDismiss(QuilloraColorPickerViewController&) {}  // removes the view
};

class QuilloraColorPickerHueSelector;
struct QuilloraColorPickerHueSelectorDelegate {
  virtual ~QuilloraColorPickerHueSelectorDelegate() = default;
  virtual void selectorHueDidChange(QuilloraColorPickerHueSelector&) {}
};

// A strip of hues that is dragged sideways or tapped; a full turn is 900 points wide.
class QuilloraColorPickerHueSelector : public View {
 public:
  using View::View;
  Delegate<QuilloraColorPickerHueSelectorDelegate> delegate;
  double hue() const { return hue_; }  // 0 to 1, at the centre line
  void setHue(double hue) { hue_ = hue; }
  bool startsGesture() const { return starts_; }  // the change just told is the first one of its touch
  void drawRect(QPainter& painter) override;

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void touchesCancelled(const Touches&, const TouchEvent&) override;

 private:
  void change(double hue, bool starts = false);
  void step(double start, double target, double time);
  double hue_ = 0;
  bool began_ = false, animated_ = false, discarded_ = false, starts_ = false;
};

class QuilloraColorPickerViewController : public Controller, public QuilloraColorPickerHueSelectorDelegate {
 public:
  enum Kind { Plain, Light, CancelModify };  // Light has no "Add"; CancelModify has Cancel, Modify and Add
  explicit QuilloraColorPickerViewController(Kind kind = Plain) : kind_(kind) {}

  Delegate<QuilloraColorPickerViewControllerDelegate> delegate;
  // Otherwise what lies behind the sheet can be touched, too.
  bool coversScreen = false;
  void setupWithColor(const QColor& color);
  QColor color() const;
  void showIn(View& screen);  // slides up from the edge
  void removeFromScreen();    // and back; its delegate hears nothing any more
  void loadView() override;

 private:
  class Field;
  void selectorHueDidChange(QuilloraColorPickerHueSelector&) override;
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
