// Measures how smoothly tools are taken up and boxes and panels open: milliseconds of the longest frame from the tap
// on, the first and the second time. The goal is a frame of 33 ms. Each tool has a start of its own, so that none finds
// ready what another has paid for; with a tool's name, only that one is measured. libraries: screens
#include <QApplication>
#include <QProcess>
#include <QThread>
#include <cstdio>

#include "services/memory_pages.h"
#include "tests/support/screens.h"
#include "tests/support/screens/application.h"
#include "tools/src/frames.h"
#include "tools/src/goals.h"
#include "ui/drawing/screen_layout.h"
#include "ui/tools/brushes/brush_popup.h"
#include "ui/tools/brushes/brush_size_box.h"

namespace {

constexpr double kFrame = 33;  // milliseconds

struct Opening {
  const char* name;
  QPointF button;
  QList<QPointF> before, after;  // taps that open what it stands on, and that close it all
};
constexpr QPointF color(27, 688), layers(941, 33), more(991, 33);
const Opening panels[] = {
    {"the colour bar", color, {}, {color}},
    {"the palettes", {999, 58}, {color}, {{40, 400}, color}},
    {"the layers", layers, {}, {layers}},
    {"a layer's options", {985, 160}, {layers}, {layers}},
    {"the colour picker", {800, 317}, {layers}, {{80, 484}}},
    {"the \"more\" menu", more, {}, {more}},
    {"the paper picker", {900, 194}, {more}, {{60, 32}}},
};

class Run {
 public:
  Run() {
    showScreen("drawing", stage_);
    rest();
  }

  void tap(const QList<QPointF>& points) {
    for (QPointF point : points) stage_.tap(point), rest();
  }

  double longestFrameOfTap(QPointF button) {
    double longest = frames_.next([&] {
      for (Phase phase : {Phase::Began, Phase::Ended}) stage_.window().touch(1, phase, button);
    });
    for (int frame = 0; frame < 60; ++frame) longest = std::max(longest, next([] {}));
    return longest;
  }

  double longestFrameOfDrag(QPointF from, double distance) {
    double longest = next([&] { stage_.window().touch(1, Phase::Began, from); });
    for (double x = 0; x < distance; x += 5)
      longest = std::max(longest, next([&] { stage_.window().touch(1, Phase::Moved, from + QPointF(x, 0)); }));
    stage_.window().touch(1, Phase::Ended, from + QPointF(distance, 0));
    return longest;
  }

 private:
  void rest() {
    stage_.wait(1);
    frames_.paint();
  }
  template <class Do>
  double next(Do fingers) {
    QThread::msleep(5);  // workers have as much time as on a device
    return frames_.next(fingers);
  }

  Stage stage_{{.scale = 2}};
  Frames frames_{stage_};
};

QPointF buttonOfTool(const QString& key) {
  const auto slot = std::ranges::find(kToolSlots, key, &ToolSlot::key) - kToolSlots;
  return layoutScreen({}).palette.topLeft() + toolFrame(int(slot)).center();
}

// In the tool's open box.
QPointF buttonOfCard(const QString& key) {
  const QStringList entries = QuilloraBrushSizeBoxViewController::presets().value(key).entries;
  const auto place = std::ranges::find(entries, TipKind::Settings, tipKind) - entries.begin();
  const View& box = DrawingPimmBoxSystemViewController::currentBox()->view();
  return box.convertPointToView({box.width() / 2, layoutTips(entries).tops[place] + kToolHeight / 2}, nullptr);
}

void measureTool(const QString& key) {
  constexpr QPointF kSizeSlider(140, 400), kCloseCard(431, 160);
  const QPointF tool = buttonOfTool(key), other = buttonOfTool(key == "cutter" ? "eraser" : "cutter");
  Run run;
  const bool hasBox = key != "cutter";
  double taken[2]{}, box[2]{}, card[2]{}, size[2]{};
  for (int time : {0, 1}) {
    run.tap({other});
    taken[time] = run.longestFrameOfTap(tool);
    if (!hasBox) continue;
    box[time] = run.longestFrameOfTap(tool);
    card[time] = run.longestFrameOfTap(buttonOfCard(key));
    if (!FullScreenPastelPopupViewController::currentViewController()) qFatal("The card hasn't opened.");
    size[time] = run.longestFrameOfDrag(kSizeSlider, 300);  // each of its frames has a new sample stroke
    run.tap({kCloseCard});
  }
  std::printf("%-20s", qPrintable(key));
  for (const double* longest : {taken, box, card, size})
    if (longest == taken || hasBox) {
      std::printf(" %8.1f %6.1f", longest[0], longest[1]);
      goals::judge(std::max(longest[0], longest[1]) <= kFrame);
    }
  std::printf("%s\n", goals::judge(goals::allMet));
}

void measurePanels() {
  Run run;
  for (const Opening& opening : panels) {
    double longest[2];
    for (double& time : longest) {
      run.tap(opening.before);
      time = run.longestFrameOfTap(opening.button);
      run.tap(opening.after);
    }
    std::printf("%-20s %8.1f %6.1f%s\n", opening.name, longest[0], longest[1],
                goals::judge(std::max(longest[0], longest[1]) <= kFrame));
  }
}

}  // namespace

int main(int argc, char** argv) {
  arrangeMemoryPages();
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  if (argc > 1) {
    if (std::ranges::count(kToolSlots, QString(argv[1]), &ToolSlot::key) == 0) {
      std::fprintf(stderr, "There is no tool %s.\n", argv[1]);
      return 1;
    }
    measureTool(argv[1]);
    return goals::exitCode();
  }
  std::printf("%-20s %15s %15s %15s %15s\n", "", "taking it up", "its box", "its card", "its size");
  std::fflush(stdout);
  for (const ToolSlot& tool : kToolSlots)
    if (tool.hasPresets && QString(tool.key) != "ruler")
      goals::judge(QProcess::execute(application.applicationFilePath(), {tool.key}) == 0);
  measurePanels();
  return goals::exitCode();
}
