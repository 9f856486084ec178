// Measures how smoothly tools are taken up and boxes and panels open: name, milliseconds of the longest frame from the
// tap on, the first and the second time. The goal is a frame of 33 ms. rooms: app
#include <QApplication>
#include <QThread>
#include <cstdio>

#include "app/screens.h"
#include "kit/screens.h"
#include "tools/frames.h"

namespace {
struct Opening {
  const char* name;
  QPointF button;
  QList<QPointF> before, after;  // taps that open what it stands on, and that close it all
};
constexpr QPointF tool(27, 200), watercolor(27, 320), color(27, 688), layers(941, 33);
const Opening openings[] = {
    {"another tool", watercolor, {}, {tool}},
    {"a preset box", tool, {}, {tool}},
    {"the brush settings", {81, 331}, {tool}, {{431, 160}}},
    {"the colour bar", color, {}, {color}},
    {"the palettes", {999, 58}, {color}, {{40, 400}, color}},
    {"the layers", layers, {}, {layers}},
    {"a layer's options", {985, 160}, {layers}, {layers}},
    {"the colour picker", {800, 317}, {layers}, {{80, 484}}},
    {"the paper picker", {991, 33}, {}, {{60, 32}}},
};

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  addApplicationScreens();
  Stage stage({.scale = 2});
  showScreen("drawing", stage);
  Frames frames(stage);
  auto rest = [&] {
    stage.wait(1);
    frames.paint();
  };
  auto tap = [&](const QList<QPointF>& points) {
    for (QPointF point : points) stage.tap(point), rest();
  };
  rest();
  for (const Opening& opening : openings) {
    double longest[2];
    for (double& time : longest) {
      tap(opening.before);
      time = frames.next([&] {
        for (Phase phase : {Phase::Began, Phase::Ended}) stage.window().touch(1, phase, opening.button);
      });
      for (int frame = 0; frame < 60; ++frame) {
        QThread::msleep(5);  // workers have as much time as on a device
        time = std::max(time, frames.next());
      }
      tap(opening.after);
    }
    std::printf("%-24s %6.1f ms %6.1f ms\n", opening.name, longest[0], longest[1]);
  }

  // Each of its frames has a new sample stroke; a wash is the dearest.
  tap({watercolor, watercolor, {81, 472}});
  double longest[2]{};
  for (double& time : longest) {
    stage.window().touch(1, Phase::Began, {140, 400});
    for (double x = 140; x < 440; x += 5)
      time = std::max(time, frames.next([&] { stage.window().touch(1, Phase::Moved, {x, 400}); }));
    stage.window().touch(1, Phase::Ended, {440, 400});
  }
  std::printf("%-24s %6.1f ms %6.1f ms\n", "dragging the size", longest[0], longest[1]);
}
