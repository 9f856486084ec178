#pragma once
// A mouse or pen that points without pressing: its shape tells what lies under it, and when it rests on a view that has
// a name, a tooltip says the name's text.

#include "kit/window/window.h"

class Hover : public Object {
 public:
  explicit Hover(Window& window);

  Qt::CursorShape moveTo(QPointF point);  // in the window
  void end();                             // it has left, or does something

 private:
  void showTooltip();
  void hideTooltip();

  Weak<Window> window_;
  Weak<View> named_;  // what it rests on
  Ref<View> tooltip_;
};
