#pragma once
// An overlay while the application works. Requests are counted; every completion runs exactly once.

#include <functional>

#include "kit/view.h"

class PauseOverlay : public Object {
 public:
  explicit PauseOverlay(View& host) : host_(host) {}
  void pause(std::function<void()> done);
  void resume(std::function<void()> done);
  // While pausing is forbidden requests count, but nothing is shown and nobody waits for a fade.
  void setCantPause(bool forbidden) { forbidden_ = forbidden; }
  bool isPaused() const { return requests_ > 0; }

 private:
  View& host_;
  Ref<View> overlay_;
  int requests_ = 0;
  bool forbidden_ = false;
};
