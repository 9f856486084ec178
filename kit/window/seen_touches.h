#pragma once
// The desktop's touches on their way to the window. On Wayland no program hears that another workspace is shown: its
// frames fail to come, as they do while the desktop is busy, and the hand that was down is told of all the same. What
// it does then waits for the next frame. When none comes for a second, the hand has lifted where it was last seen.

#include <optional>

#include "kit/window/window.h"

class SeenTouches : public Object {
 public:
  // Whether the desktop may be showing another workspace.
  explicit SeenTouches(
      Window& window, std::function<bool()> mayBeElsewhere = [] { return false; })
      : window_(&window), mayBeElsewhere_(std::move(mayBeElsewhere)) {}

  Ref<Window> window() const { return window_.lock(); }
  void touch(const QList<Window::Input>& touches);
  void frameIsDue();
  void frameComes();

 private:
  void lose();

  Weak<Window> window_;
  std::function<bool()> mayBeElsewhere_;
  std::optional<double> due_;  // a frame, since then, on the loop's clock
  QList<Window::Input> unseen_;
};
