#pragma once
// Brings the card with the brush's settings, or the dials in its place, and takes it away. It covers the screen, but
// only the card takes touches: the preset box beside it stays usable, and so does the canvas.

#include "kit/controller.h"

class QuilloraPopupSettingsViewController;
class QuilloraSettingsViewController;

class FullScreenPastelPopupViewController : public Controller {
 public:
  static FullScreenPastelPopupViewController* currentViewController();  // on screen, or none
  enum Content { Card, Dials };
  explicit FullScreenPastelPopupViewController(Content content) : content_(content) {}
  static void showIn(View& host, Content content = Card);  // takes the place of the other one
  static bool isShown(Content content);
  static Signal<>& shownChanged();
  bool removeFromScreen();  // slides it out; on tablets the tool box goes, too
  void colorDidChange();
  void loadView() override;

 private:
  void setCardVisible(bool visible);
  void slideOut();

  const Content content_;
  Ref<QuilloraPopupSettingsViewController> settings_;  // one of the two
  Ref<QuilloraSettingsViewController> dials_;
};
