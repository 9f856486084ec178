#pragma once
// The button of the whole interface: clicks, keeps its disabled touches to itself, and dips its pictures in a tint.

#include <array>

#include "kit/controls/control.h"

class DrawingPimmButton : public Button {
 public:
  explicit DrawingPimmButton(QRectF frame = {});

  // For all buttons at once.
  static void enableZenMode();  // hides the circles behind the pictures
  static void disableZenMode();
  static bool isZenModeEnabled();
  static void update();  // redraws every button in the next turn

  // Tints. `state` is Normal or Highlighted; other states are ignored. Give pictures, colours and flags, then setup();
  // call setup() again after every change of one of them.
  enum TintKind { Silhouette = 0, Shaded = 1 };
  int type() const { return type_; }
  void setType(int type) { type_ = type; }
  void setTint(const QColor& color);  // both states
  void setTint(const QColor& color, int state);
  QColor tint() const { return tintForState(Normal); }
  QColor tintForState(int state) const;
  void useBackgroundTint(bool use, int state);
  void useForegroundTint(bool use, int state);
  bool isBackgroundTintForState(int state) const;
  bool isForegroundTintForState(int state) const;
  void setup();

  void setImage(const Image& image, int state = Normal) override;
  void setBackgroundImage(const Image& image, int state = Normal) override;
  bool addCircle() const { return addCircle_; }
  void setAddCircle(bool add);
  void setCircleStandsOut(bool standsOut);  // also where the edge of a picture runs below it

  void setUserInteractionEnabled(bool enabled) override;
  View* hitTest(QPointF point) override;
  void drawRect(QPainter& painter) override;

 protected:
  void touchesBegan(const Touches&, const TouchEvent&) override;
  void touchesMoved(const Touches&, const TouchEvent&) override;
  void touchesEnded(const Touches&, const TouchEvent&) override;
  void touchesCancelled(const Touches&, const TouchEvent&) override;

 private:
  struct Look {  // of one state; the pictures as given, so that tints can be changed at any time
    Image foreground, background;
    QColor tint;
    bool tintsForeground = false, tintsBackground = false;
  };
  Look* look(int state);
  const Look* look(int state) const { return const_cast<DrawingPimmButton*>(this)->look(state); }
  void record(Image Look::*picture, const Image& image, int state);
  void setup(Image Look::*picture, int state, bool useTint);
  Image rendered(const Image& source, const QColor& tint, bool useTint) const;
  std::array<Look, 2> looks_;
  int type_ = Silhouette;
  bool touched_ = false, discard_ = false, addCircle_ = false, circleStandsOut_ = false;
};

class DrawingPimmRadioButtons;
struct DrawingPimmRadioButtonsDelegate {
  virtual ~DrawingPimmRadioButtonsDelegate() = default;
  virtual void radioButtonsValueChanged(DrawingPimmRadioButtons&) {}
  virtual void radioButtonsDidSelectButton(DrawingPimmRadioButtons&, Button&) {}
};

// At most one of its buttons is selected; that one stays highlighted and takes no touches.
class DrawingPimmRadioButtons : public Object {
 public:
  DrawingPimmRadioButtons(const QList<Ref<Button>>& buttons, Delegate<DrawingPimmRadioButtonsDelegate> delegate);
  ~DrawingPimmRadioButtons() override;

  Button* selected() const { return selected_.get(); }
  void setSelected(Button* button);  // null: none; one that isn't in the group is ignored
  const QList<Ref<Button>>& buttons() const { return buttons_; }
  void setButtons(const QList<Ref<Button>>& buttons);
  bool isHighlightedWhenSelected() const { return highlightedWhenSelected_; }
  void setHighlightedWhenSelected(bool highlighted) { highlightedWhenSelected_ = highlighted; }
  Delegate<DrawingPimmRadioButtonsDelegate> delegate;

 private:
  void onButtonUp(Control& sender);
  void detach();
  QList<Ref<Button>> buttons_;
  Weak<Button> selected_;
  bool highlightedWhenSelected_ = true;
};
