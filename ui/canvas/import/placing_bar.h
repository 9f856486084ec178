#pragma once
// Stands at the bottom of the screen while something floats over the drawing, and says what can be done with it: its
// own tools, then Cancel and OK.

#include "kit/overlay.h"
#include "ui/common/paint_dish.h"

class PlacingBar : public View {
 public:
  struct Tool {
    QString icon, name;
    std::function<void()> action;
    bool inUse = false;
    QColor color = {};  // a dish of it, in the icon's place
  };
  struct Contents {
    std::function<void()> cancel, layDown;
    std::vector<Tool> tools;
    bool explains = true;                    // how the piece is moved; a phone leaves the room for it empty
    std::function<void(double)> setOpacity;  // a slider, in the explanation's place
    double opacity = 1;
  };

  PlacingBar(QSizeF screen, Contents contents);  // unseen until it is shown
  void setShown(bool shown);
  void setColor(const QColor& color) { dish_->setPaint(color); }
  double risesAbove(double keyboard) const;  // how far it has to, when one covers the bottom of the screen
  bool wheelMoved(const Wheel&) override { return true; }  // it would move the piece below

 private:
  void addExplanation(double right);
  void addSlider(double left, double right, const Contents& contents);
  void addTextButton(const QString& title, QRectF frame, bool goesOn, std::function<void()> action);

  const double row_;  // the height of its controls; on a phone the bar goes on to the edge of the screen
  Overlay keys_;
  Ref<PaintDish> dish_;
};
