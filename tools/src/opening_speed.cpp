// Measures how smoothly tools are taken up and boxes and panels open: milliseconds of the longest frame from the tap
// on, the first and the second time. The goal is a frame of 33 ms. Each tool has a start of its own, so that none finds
// ready what another has paid for; with a tool's name, only that one is measured. `--phone`, as the first
// word, measures the phone's screen.
// libraries: screens
#include <QApplication>
#include <QProcess>
#include <QThread>
#include <cstdio>

#include "services/memory_pages.h"
#include "tests/support/screens.h"
#include "tests/support/screens/application.h"
#include "tools/src/frames.h"
#include "tools/src/goals.h"
#include "ui/common/tools.h"
#include "ui/tools/brushes/brush_popup.h"

namespace {

constexpr double kFrame = 33, kNewLayers = 50;  // milliseconds; without a GPU new memory takes long

struct Opening {
  const char* name;
  const char* button;
  QStringList before, after;  // taps that open what it stands on, and that close it all
};
const Opening panels[] = {
    {"the \"more\" menu", "more", {}, {"more"}},
    {"the colour bar", "colors", {}, {"more", "more"}},
    {"the palettes", "Palettes", {"colors"}, {"Close", "more", "more"}},
    {"the layers", "layers", {}, {"layers"}},
    {"a layer's options", "layer.options", {"layers"}, {"layers"}},
    {"the colour picker", "Paper", {"layers"}, {"Cancel"}},
    {"the paper picker", "Paper", {"more"}, {"Cancel"}},
};

class Run {
 public:
  explicit Run(Idiom idiom) : stage_({.idiom = idiom, .scale = 2}) {
    showScreen("drawing", stage_);
    rest();
  }

  QPointF place(const QString& name) { return stage_.place(name); }

  void tap(const QStringList& names) {
    for (const QString& name : names) stage_.tap(name), rest();
  }

  double longestFrameOfTap(const QString& name) {
    const QPointF button = place(name);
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

  Stage stage_;
  Frames frames_{stage_};
};

void measureTool(const QString& key, Idiom idiom) {
  constexpr QPointF kSliderFromCaption(-72, 25);
  const QString tool = "tool." + key, other = toolOf(key).cuts ? "tool.eraser" : "tool.cutter";
  const bool hasBox = toolOf(key).box != Tool::Box::Help, phone = idiom == Idiom::Phone;
  Run run(idiom);
  double taken[2]{}, box[2]{}, card[2]{}, size[2]{};
  for (int time : {0, 1}) {
    // On a phone the tools are in a tray, which closes behind the cutter. A tool is taken up with its box.
    run.tap(phone ? QStringList{"tools", other} : QStringList{other});
    if (phone && hasBox) run.tap({"tools"});
    taken[time] = run.longestFrameOfTap(tool);
    if (!hasBox) continue;
    if (phone) run.tap({"tools"});
    box[time] = run.longestFrameOfTap(phone ? "tools" : tool);
    card[time] = run.longestFrameOfTap("brush.settings");
    if (!FullScreenPastelPopupViewController::currentViewController()) qFatal("The card hasn't opened.");
    // Each of its frames has a new sample stroke.
    size[time] = run.longestFrameOfDrag(run.place("Size") + kSliderFromCaption, phone ? 260 : 300);
    run.tap({"Close"});
  }
  std::printf("%-20s", qPrintable(key));
  for (const double* longest : {taken, box, card, size})
    if (longest == taken || hasBox) {
      std::printf(" %8.1f %6.1f", longest[0], longest[1]);
      const bool takesLayers = longest == taken && key == "watercolor";
      goals::judge(std::max(longest[0], longest[1]) <= (takesLayers ? kNewLayers : kFrame));
    }
  std::printf("%s\n", goals::judge(goals::allMet));
}

void measurePanels(Idiom idiom) {
  Run run(idiom);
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
  const QStringList words = application.arguments();
  const QStringList options = words.value(1) == "--phone" ? QStringList{"--phone"} : QStringList();
  const Idiom idiom = options.isEmpty() ? Idiom::Tablet : Idiom::Phone;
  if (const QString tool = words.value(1 + options.size()); !tool.isEmpty()) {
    if (std::ranges::count(kTray, tool, &Tool::key) == 0) {
      std::fprintf(stderr, "There is no tool %s.\n", qPrintable(tool));
      return 1;
    }
    measureTool(tool, idiom);
    return goals::exitCode();
  }
  std::printf("%-20s %15s %15s %15s %15s\n", "", "taking it up", "its box", "its card", "its size");
  std::fflush(stdout);
  for (const Tool& tool : kTray)
    if (tool.box == Tool::Box::Presets || tool.box == Tool::Box::Help)
      goals::judge(QProcess::execute(application.applicationFilePath(), options + QStringList{tool.key}) == 0);
  measurePanels(idiom);
  return goals::exitCode();
}
