// Measures a folder of 500 drawings: name, milliseconds of the main thread's processor time, goal. Other programs on
// the machine don't change them. With --cloud the folder lies in the cloud; --phone measures the phone's gallery.
// --window 1920x1080 measures it in a window of that size.
// libraries: screens
#include <QApplication>
#include <algorithm>
#include <cstdio>

#include "document/cloud/cloud_drive.h"
#include "document/cloud/cloud_folders.h"
#include "services/logical_screen.h"
#include "services/settings.h"
#include "tests/support/sample_drawings.h"
#include "tests/support/screens.h"
#include "tests/support/screens/application.h"
#include "tools/src/frames.h"
#include "tools/src/goals.h"
#include "ui/grid/grid_view.h"

namespace {

// Where the finger goes.
struct Route {
  QPointF drawing, flickFrom, flickStep, openCover, closedCover;
};
Route tabletRoute(double width) { return {{510, 250}, {800, 385}, {-50, 0}, {width - 44, 250}, {width / 2, 250}}; }
constexpr Route kPhoneRoute{{280, 300}, {195, 760}, {0, -50}, {195, 90}, {195, 400}};

QuilloraGridView* gridIn(View& view) {
  if (auto* grid = dynamic_cast<QuilloraGridView*>(&view)) return grid;
  for (auto& each : view.subviews())
    if (auto* grid = gridIn(*each)) return grid;
  return nullptr;
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  const bool phone = application.arguments().contains("--phone");
  Stage stage({.idiom = phone ? Idiom::Phone : Idiom::Tablet, .scale = 2, .tall = true});
  if (const auto at = application.arguments().indexOf("--window"); at > 0)
    logicalScreen().takeShapeOf(windowSize(application.arguments().value(at + 1)));
  const Route route = phone ? kPhoneRoute : tabletRoute(stage.root().width());
  addSampleFolder("Five hundred", "pattern__1", 500);
  showScreen("drawing", stage);
  stage.settle();
  stage.step(1);
  if (application.arguments().contains("--cloud")) {
    if (settings().set(kCloudFolderSetting, app().files.scratch())) return 1;
    CloudFolders::current()->MoveAllFile(true, [](bool, std::optional<Error>, float) {});
    stage.settle();
    if (cloudDrive().listedFolders().isEmpty()) return std::fprintf(stderr, "the folder didn't reach the cloud\n"), 1;
  }

  auto tap = [&](QPointF point) {
    const double start = milliseconds();
    stage.tap(point);
    const double taken = milliseconds() - start;
    stage.wait(2);
    return taken;
  };
  const QPointF galleryButton = stage.place("gallery");
  goals::atMost("the gallery opens for the first time after", tap(galleryButton), 300.);
  tap(route.drawing);
  goals::atMost("the gallery opens after", tap(galleryButton), 100.);
  QuilloraGridView* grid = gridIn(stage.root());
  if (!grid) return std::fprintf(stderr, "the gallery didn't open\n"), 1;

  // Flicks through the folder, each frame painted as the window does it.
  Frames frames(stage);
  std::vector<double> times;
  int held = 0, strays = 0;
  auto frame = [&] {
    stage.settle();  // every picture is there in time, and has to be painted
    times.push_back(frames.next());
  };
  auto count = [&] {
    int pictures = 0;
    const QRectF threeScreens = grid->bounds().adjusted(-grid->width(), -grid->height(), grid->width(), grid->height());
    for (int i = 0; i < grid->numberOfElements(); ++i) {
      const QuilloraGridImageView& element = *grid->elementAtIndex(i);
      if (element.image().isNull() || !element.entry.image.isNull()) continue;  // none, or one that has no file
      ++pictures;
      strays += !element.frame().intersects(threeScreens);
    }
    held = std::max(held, pictures);
  };
  auto report = [&](const char* name) {
    std::sort(times.begin(), times.end());
    std::printf("%-56s %6.1f ms\n", name, times[times.size() / 2]);
    goals::atMost("  99 of 100 frames", times[times.size() * 99 / 100], 33.);
    times.clear();
  };
  frame();
  times.clear();
  for (int flick = 0; flick < 40; ++flick) {
    stage.window().touch(1, Phase::Began, route.flickFrom);
    for (int step = 0; step < 10; ++step) {
      stage.window().touch(1, Phase::Moved, route.flickFrom + step * route.flickStep);
      frame();
    }
    stage.window().touch(1, Phase::Ended, route.flickFrom + 10 * route.flickStep);
    for (int i = 0; i < 20; ++i) frame(), count();
  }
  report("a frame while scrolling");
  std::printf("%-56s %6d\n", "pictures held", held);
  goals::atMost("  more than a screen away", strays, 0, "");
  std::printf("%-56s %6.0f\n", "points scrolled", grid->contentOffset().manhattanLength());

  for (int i = 0; i < 10; ++i)
    for (QPointF cover : {route.openCover, route.closedCover}) {
      stage.window().touch(1, Phase::Began, cover);
      stage.window().touch(1, Phase::Ended, cover);
      for (int frames = 0; frames < 30; ++frames) frame();
    }
  report("a frame while a folder closes and opens");
  return goals::exitCode();
}
