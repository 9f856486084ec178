#pragma once
// What the drawing screen tells a newcomer: its controls one after the other, and a line about the tools that don't
// explain themselves. Nothing, if the user has switched the canvas's help off.

#include <set>
#include <string_view>

#include "kit/view.h"
#include "ui/common/preset_name.h"

class DrawingHints : public Object {
 public:
  struct Answers {
    std::function<bool()> isCovered;       // the drawing can't be seen
    std::function<bool()> isActivity;      // which says itself what there is to do
    std::function<bool()> isBusy;          // a stroke is drawn, or a panel is open
    std::function<QString()> currentTool;  // its key
  };
  DrawingHints(Ref<View> interface, Answers answers);

  // The first step that the user has neither tapped away nor taken by using its control. Who lets it pass hears of
  // another one next time, and of this one at a later start. Waits for a quiet moment.
  void showHelpStack();
  void dismiss();

  void toolBoxDidOpen();
  void galleryWasPinchedOpen();
  void colorWasPicked();
  void presetWasTaken(const PresetName& preset);
  void eraseColorWasTaken();
  void brushSettingsDidOpen();
  void strokeFinished();

 private:
  bool canShow() const;
  void showNextStep();
  void stepWasTaken(const char* key);
  void showNotice(const char* key, const char* text, const QString& deck, bool whatsNew = false);

  const Ref<View> interface_;
  const Answers answers_;
  std::set<std::string_view> told_;  // keys of steps, since the start
  QString shown_;                    // the key
  QString family_;                   // of the preset in hand: "watercolor"
};
