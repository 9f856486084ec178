#pragma once
// The stylus screen: connects a stylus, and shows the settings of the connected one. It needs nothing of its host but
// a place: give its view any frame that is 320 points wide.

#include "kit/controller.h"
#include "kit/controls/scroll.h"
#include "ui/preferences/stylus/stylus_form.h"
#include "ui/preferences/stylus/stylus_pairing.h"

class QuilloraStylusViewController : public Controller {
 public:
  enum class State { Connect, Adonit, AdonitWithoutPressure, Wacom, WacomWithoutPressure, Pen, Disconnected };

  QuilloraStylusViewController();
  static Ref<QuilloraStylusViewController> currentViewController();  // the one of the current app

  // A host that has no way back of its own gives one, and the screen shows a button for it.
  void setBackAction(std::function<void()> back);
  State state() const { return state_; }
  void update();  // with no stylus, it begins to pair
  void disconnect();

  void loadView() override;

 protected:
  void onViewWillAppear() override;

 private:
  State stateOfStylus() const;
  void setState(State state);
  Ref<StylusForm> makeForm(State state);
  void addPenRows(StylusForm& form);
  void addKitRows(StylusForm& form, State state);
  void addConnectRows(StylusForm& form, State state);
  void addModelRow(StylusForm& form);

  Ref<StylusPairing> pairing_ = make<StylusPairing>();
  Ref<ScrollView> scrollView_;
  Ref<Label> title_;
  Ref<Button> backButton_, disconnectButton_;
  Ref<StylusForm> form_;
  std::function<void()> back_;
  State state_ = State::Connect;
  QString model_;           // as the discovery popover named it
  bool releasing_ = false;  // the type changes because the screen lets a kit go
};
