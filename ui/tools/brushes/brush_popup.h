#pragma once
// Brings the card with the brush's settings and takes it away. It covers the screen, but only the card takes touches:
// the preset box beside it stays usable, and so does the canvas.

#include "kit/controller.h"

class QuilloraPopupSettingsViewController;

class FullScreenPastelPopupViewController : public Controller {
 public:
  static FullScreenPastelPopupViewController* currentViewController();  // on screen, or none
  static void showIn(View& host);
  static Signal<bool>& shownChanged();
  bool removeFromScreen();  // slides it out; on tablets the tool box goes, too
  void colorDidChange();
  void loadView() override;

 private:
  void setCardVisible(bool visible);
  Ref<QuilloraPopupSettingsViewController> settings_;
};
