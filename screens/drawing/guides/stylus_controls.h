#pragma once
// The drawing screen's side of the stylus: its corner button, the buttons on its barrel, and the way to its settings.

#include "kit/controls/control.h"
#include "ui/canvas/stylus/stylus_kits.h"
#include "ui/preferences/stylus/action_list.h"
#include "ui/preferences/stylus/discovery_popover.h"

class QuilloraView;
class StylusPairing;

class StylusControls : public Object,
                       public WacomListener,
                       public QuilloraStylusButtonActionsViewControllerDelegate,
                       public DiscoveryPopoverViewControllerDelegate {
 public:
  struct Actions {
    std::function<void()> undo, redo, showColorPicker, showStylusView;
    std::function<bool()> acceptsEvents;  // not while the gallery or a colour picker is open
    std::function<bool()> isInfoPanelShown;
    std::function<void(bool)> showButton;
  };
  StylusControls(View& root, QuilloraView& canvas, Actions actions);

  void loadBluetooth();       // once, when the screen is in its window
  void firstButtonPressed();  // they do what the user chose for them
  void secondButtonPressed();
  void stylusEvent(const WacomStylusEvent& event) override;
  void explainIgnoredFinger();

  void stylus(View& button);         // the corner button's action
  void connectStylus(View& sender);  // looks for the kit's stylus of the last time
  void stylusButtonControllerDidSelectAction(QuilloraStylusButtonActionsViewController& list, int action) override;
  void discoveryViewControllerDidSelect(DiscoveryPopoverViewController& popover, const QString& name) override;
  void setStylusButtonHidden(bool hidden);
  void updateButton();  // from the user's wish, and whether there ever was a stylus

  void showStylusView() { actions_.showStylusView(); }

 private:
  void buttonPressed(int button) { button == 1 ? firstButtonPressed() : secondButtonPressed(); }
  void perform(int action);

  View& root_;
  QuilloraView& canvas_;
  Actions actions_;
  Ref<StylusPairing> pairing_;  // hears of a stylus that connects after the popover has gone
  bool loaded_ = false;
  int explained_ = 0;
};
