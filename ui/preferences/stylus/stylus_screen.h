#pragma once
// The stylus screen: connects a stylus, and shows the settings of the connected one. Its view may have any frame that
// is 320 points wide.

#include "kit/controller.h"
#include "kit/controls/scroll.h"
#include "ui/preferences/stylus/action_list.h"
#include "ui/preferences/stylus/palm_rejection.h"
#include "ui/preferences/stylus/stylus_form.h"
#include "ui/preferences/stylus/stylus_pairing.h"

// Whoever shows the stylus screen turns what is chosen there into preferences.
struct StylusScreenHost {
  virtual ~StylusScreenHost() = default;
  virtual void dismissSuperview() {}
  virtual void stylusPressureMinimal(const Slider&) {}  // these three whenever their slider is set
  virtual void stylusPressureMaximal(const Slider&) {}
  virtual void stylusPressureGamma(const Slider&) {}
  virtual void stylusSelect(View& /*button*/) {}  // the rows' buttons
  virtual void stylusFinger(View& /*button*/) {}
  virtual void pencilEraser(View& /*button*/) {}
  virtual void stylusButton1(View& /*button*/) {}
  virtual void stylusButton2(View& /*button*/) {}
};

class QuilloraStylusViewController : public Controller {
 public:
  enum class State { Connect, Adonit, AdonitWithoutPressure, Wacom, WacomWithoutPressure, Pen, Disconnected };

  QuilloraStylusViewController();
  static Ref<QuilloraStylusViewController> currentViewController();  // the one of the current app

  Delegate<StylusScreenHost> infoViewController;
  State state() const { return state_; }
  void update();  // with no stylus, it begins to pair
  void disconnect();
  void takeDiscovered(const QString& name);  // what the discovery popover has found; empty: nothing

  void loadView() override;

 protected:
  void onViewWillAppear() override;

 private:
  StylusScreenHost& host() const { return *infoViewController.operator->(); }
  State stateOfStylus() const;
  void setState(State state);
  Ref<StylusForm> makeForm(State state);
  void addPenRows(StylusForm& form);
  void addKitRows(StylusForm& form, State state);
  void addConnectRows(StylusForm& form, State state);
  void addSlider(StylusForm& form, StylusForm::Pressure which, void (StylusScreenHost::*store)(const Slider&));
  void addAction(StylusForm& form, StylusPart part, void (StylusScreenHost::*choose)(View&));
  void addModelRow(StylusForm& form);
  void enablePressure(bool on);
  void appleEnablePressure(bool on);
  void wacomHandPosition(View& button);
  void adonitWritingStyle(View& button);
  void showPalmRejection(const Ref<PalmRejectionList>& list, View& button);

  Ref<StylusPairing> pairing_ = make<StylusPairing>();
  Ref<ScrollView> scrollView_;
  Ref<Button> disconnectButton_;
  Ref<StylusForm> form_;
  State state_ = State::Connect;
  QString model_;           // as the discovery popover named it
  bool releasing_ = false;  // the type changes because the screen lets a kit go
};
