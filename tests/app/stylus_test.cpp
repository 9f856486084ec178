// The stylus screen in the whole application: with the platform's pen, with simulated kits, and with none.

#include "services/info_settings.h"
#include "tests/app/application_stage.h"
#include "tests/support/simulated_kits.h"
#include "ui/canvas/stylus/stylus_state.h"
#include "ui/common/geometry.h"
#include "ui/preferences/stylus/discovery_popover.h"
#include "ui/preferences/stylus/stylus_screen.h"

namespace {

using State = QuilloraStylusViewController::State;

struct StylusOnScreen : ApplicationStage {
  void press(const char* name) {
    stage->tap(name);
    wait(0.7);
  }
  void open() {
    screen().stylusControls().showStylusView();
    wait(0.7);
  }
  void drawWithPen(double y) {
    stage->pen({{{500, y}}, {{700, y}}}, 0.1);
    wait(0.3);
  }
  bool shows(const QString& text) {
    return std::ranges::any_of(viewsWithKindOfClass<Label>(stage->root()),
                               [&](Label* label) { return label->text().plain() == text; });
  }
  State state() { return QuilloraStylusViewController::currentViewController()->state(); }
  StylusType type() { return QuilloraStylusState::shared().stylusType; }
};

TEST_F(StylusOnScreen, ThePenDoesWhatItsPageSaysAlsoAfterARestart) {
  start();
  drawWithPen(300);
  const QImage drawn = canvas();
  paint({{500, 500}, {700, 500}});
  EXPECT_EQ(canvas(), drawn);
  EXPECT_TRUE(shows("Fingers don't draw beside a stylus"));

  press("stylus");
  press("Nothing");
  press("Tool Without Pressure");
  press("Redo");
  press("Color picker");
  stage->drag({{348, 262}, {570, 262}});  // the lightest touch, far beyond the firmest
  paint({{700, 500}, {900, 500}});
  EXPECT_NE(canvas(), drawn);
  stage->window().penButtonPressed(1);
  wait(0.3);
  EXPECT_EQ(canvas(), drawn);

  restart();
  EXPECT_EQ(QuilloraInfoSettings::shared().minimumPressure, 95);
  EXPECT_EQ(QuilloraInfoSettings::shared().fingerAction, 1);
  drawWithPen(400);
  const QImage again = canvas();
  stage->window().penButtonPressed(2);
  wait(0.5);
  stage->window().penButtonPressed(1);
  wait(0.3);
  EXPECT_TRUE(viewWithKindOfClass<QuilloraColorPickerHueSelector>(stage->root()));
  EXPECT_EQ(canvas(), again) << "buttons wait while a colour is picked";
}

TEST_F(StylusOnScreen, ThePensOtherEndErasesAndLeavesTheBrushInHand) {
  start();
  const QImage blank = canvas();
  const auto cross = [&](bool eraser) {
    const TouchFacts facts{.kind = TouchKind::Pen, .force = 1, .maximumForce = 1, .eraser = eraser};
    const auto touch = [&](Phase phase, double x) {
      stage->window().touch(1, phase, {x, 300}, facts);
      stage->step(1. / 60);
    };
    touch(Phase::Began, 500);
    for (int x = 510; x <= 700; x += 10) touch(Phase::Moved, x);
    touch(Phase::Ended, 700);
    wait(0.3);
    return canvas().pixelColor(600, 300);
  };
  const QColor ink = cross(false);
  EXPECT_NE(ink, blank.pixelColor(600, 300));
  EXPECT_EQ(cross(true), blank.pixelColor(600, 300));
  EXPECT_EQ(cross(false), ink);
}

TEST_F(StylusOnScreen, AHiddenCornerButtonComesBackOnlyWithAnotherStylus) {
  start();
  drawWithPen(300);
  screen().stylusControls().setStylusButtonHidden(true);
  restart();
  drawWithPen(400);
  EXPECT_TRUE(type() == StylusType::Pen && QuilloraInfoSettings::shared().stylusButtonHidden);
  QuilloraStylusState::shared().setCurrentStylus(StylusType::Wacom);
  EXPECT_FALSE(QuilloraInfoSettings::shared().stylusButtonHidden);
}

TEST_F(StylusOnScreen, WithoutKitsNothingPretendsToPair) {
  start();
  open();
  for (const char* model : {"Wacom Stylus", "Hex3 JaJa", "Adonit Jot Touch"}) {
    press("Select One");
    press(model);
    EXPECT_TRUE(shows("No stylus found") && !shows("Connecting")) << model;
    tap(800, 400);
    EXPECT_FALSE(shows("No stylus found"));
    EXPECT_EQ(type(), StylusType::None);
  }
  press("stylus.pressure");
  EXPECT_EQ(type(), StylusType::Pen);
  press("Disconnect");
  EXPECT_EQ(type(), StylusType::None);
  press("Connect");
  EXPECT_EQ(state(), State::Pen);
}

TEST_F(StylusOnScreen, ADeviceWithoutPenPairsAJot) {
  start();
  auto& jot = replaceService<JotStylusManager, SimulatedJot>();
  app().device.model = "iPad5,3";
  open();
  EXPECT_TRUE(state() == State::Connect && jot.enabled);
  jot.become(SimulatedJot::Status::Connected);
  EXPECT_TRUE(state() == State::Adonit && type() == StylusType::Jot);
  wait(0.5);
  press("Disconnect");
  EXPECT_TRUE(state() == State::Disconnected && type() == StylusType::None && !jot.enabled);
  EXPECT_GT(jot.classified, 0);
  jot.feelsPressure = false;
  press("Connect");
  jot.become(SimulatedJot::Status::Connected);
  EXPECT_EQ(state(), State::AdonitWithoutPressure);
  jot.become(SimulatedJot::Status::Disconnected);
  EXPECT_EQ(state(), State::Connect);
}

TEST_F(StylusOnScreen, DiscoveryConnectsOneKitAtATimeAndReleasesOneThatDoesNotAnswer) {
  start();
  auto& wacom = replaceService<WacomManager, SimulatedWacom>();
  auto& jaja = replaceService<JaJaControlConnection, SimulatedJaJa>();
  open();
  press("Select One");
  press("Wacom Stylus");
  EXPECT_TRUE(wacom.discovering && shows("Connecting"));
  wacom.tell([](WacomListener& listener) { listener.deviceDiscovered({"Creative", true, 0, 2047}); });
  wait(1);
  EXPECT_TRUE(state() == State::Wacom && !wacom.discovering && wacom.listeners.empty());

  press("Right");
  press("Left Upward");
  tap(800, 100);
  EXPECT_EQ(app().defaults.integerForKey("wacomHandPosition"), 5);
  EXPECT_TRUE(shows("Left Upward"));

  press("Creative");
  press("Hex3 JaJa");
  EXPECT_TRUE(jaja.running && !wacom.selected);
  tap(800, 100);
  EXPECT_TRUE(!jaja.running && type() == StylusType::None);

  jaja.signal = true;
  screen().stylusControls().connectStylus(*screen().screenView());
  wait(1);
  EXPECT_TRUE(jaja.running && !shows("Connecting")) << "the stylus of the last time answers at once";
}

TEST_F(StylusOnScreen, AJotThatIsStillPairingReplacesAWacomAndIsForgottenWhenItLeaves) {
  start();
  auto& jot = replaceService<JotStylusManager, SimulatedJot>();
  auto& wacom = replaceService<WacomManager, SimulatedWacom>();
  open();
  press("Select One");
  press("Wacom Stylus");
  wacom.tell([](WacomListener& listener) { listener.deviceDiscovered({"Creative", true, 0, 2047}); });
  wait(1);
  press("Creative");
  press("Adonit Jot Touch");
  jot.become(SimulatedJot::Status::Pairing);
  wait(1);
  EXPECT_TRUE(jot.enabled);
  jot.become(SimulatedJot::Status::Connected);
  wait(1);
  EXPECT_EQ(state(), State::Adonit);
  jot.become(SimulatedJot::Status::Disconnected);
  wait(1);
  EXPECT_TRUE(shows("Select One") && !shows("Adonit Jot Touch"));
}

TEST_F(StylusOnScreen, TheJotOfTheLastTimeConnectsWithoutTheStylusScreen) {
  start();
  auto& jot = replaceService<JotStylusManager, SimulatedJot>();
  QuilloraInfoSettings::shared().connectedStylus = int(ConnectedStylus::Adonit);
  screen().stylusControls().connectStylus(*screen().screenView());
  wait(0.7);
  jot.become(SimulatedJot::Status::Pairing);
  wait(1);
  jot.become(SimulatedJot::Status::Connected);
  EXPECT_EQ(type(), StylusType::Jot);
}

}  // namespace
