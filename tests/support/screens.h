#pragma once
// Screens that can be photographed without a window, by name: tools/photo NAME out.png

#include <functional>

#include "tests/support/stage.h"

// Each file in tests/support/screens/ adds its own before main(): const Screens kScreens([] { addScreen(…); });
struct Screens {
  explicit Screens(void (*add)()) { add(); }
};
void addScreen(const QString& name, std::function<void(Stage&)> show);
void addWord(const QString& name, std::function<void(Stage&, const QString& value)> act);  // for play(): "name=value"
QStringList screenNames();
bool showScreen(const QString& name, Stage& stage);  // false: there is none of that name

QSizeF windowSize(const QString& text);  // "1920x1080"

// Plays what a finger would do, in words such as "tap=gallery" (a control by name or title), "tap=500,300", "escape",
// "return", "press=500,300,0.8", "drag=100,100,300,200", "pinch=500,400,300,100" (a fifth number turns, in degrees),
// "wait=0.5"; "down=100,100", "move=100,300" and "up" for a finger that waits in between; "pen=100,100,0.2,300,200,0.9"
// for a pen that is pressed. "photo=file.png" photographs the moment, "pick=file.png" answers the open or the next file
// dialog, "resize=1920x1080" gives the window another shape. False: the word isn't known.
bool play(Stage& stage, const QString& word);
