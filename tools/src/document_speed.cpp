// libraries: ui/canvas
// Measures what people wait for when drawings are kept. One line a figure: name, value, goal.

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <algorithm>
#include <cstdio>

#include "document/folders/folder_names.h"
#include "document/store/quillora_file_manager.h"
#include "engine/engine.h"
#include "services/app.h"
#include "tools/src/goals.h"
#include "ui/canvas/engine_wrapper.h"
#include "ui/canvas/quillora_view.h"

namespace {

constexpr int rounds = 10;
constexpr int drawings = 500;

double milliseconds(const std::function<void()>& job) {
  QElapsedTimer timer;
  timer.start();
  job();
  return double(timer.nsecsElapsed()) / 1e6;
}

double median(std::vector<double> values) {
  std::sort(values.begin(), values.end());
  return values[values.size() / 2];
}

void stroke(QuilloraView& canvas, int round) {
  std::int64_t time = 100000 * (round + 1);
  float y = 60.f + 60.f * float(round);
  Engine_OnTouchBegan(time, 100, y);
  for (int i = 1; i < 60; ++i) {
    Engine_OnTouchMoved(time += 8, 100 + 12.f * float(i), y + float(i % 7));
    if (i % 4 == 0) canvas.display();
  }
  Engine_OnTouchEnded(time + 8, 830, y);
  canvas.display();
}

void measureSaves(App& app, QuilloraFileManager& store, QuilloraView& canvas) {
  auto& bridge = QuilloraEngineWrapper::sharedInstance();
  store.newFile();
  Engine_LoadPreset("xmls/pen.01.xml", {});
  bridge.addLayer();
  canvas.display();
  for (int layer : {0, 1, 2}) {
    bridge.setCurrentLayerIndex(layer);
    stroke(canvas, layer);
  }
  store.saveWithSynchronization(false);
  app.loop.settle();

  std::vector<double> blocked, whole;
  for (int round = 0; round < rounds; ++round) {
    stroke(canvas, round);
    bridge.dryIfNeeded();
    double inCall = 0;
    whole.push_back(milliseconds([&] {
      inCall = milliseconds([&] { store.saveWithSynchronization(false); });
      app.loop.settle();
    }));
    blocked.push_back(inCall);
  }
  QSizeF size = canvas.documentSize();
  std::printf("%.0f x %.0f, %d layers, one changed\n", size.width(), size.height(), bridge.numberOfLayers());
  goals::atMost("save: main thread is blocked", median(blocked), 50);
  goals::atMost("save: on the disk after", median(whole), 1000);
}

void measureList(App& app, QuilloraFileManager& store) {
  QString package = store.URLAtIndex(0);
  DrawingPackage drawing = std::get<OpenedPackage>(readPackage(package)).package;
  for (QByteArray& layer : drawing.layers) layer.truncate(2000);  // only its beginning is read
  auto folder = store.drawingsFolderAtIndex(0);
  for (int i = 1; i < drawings; ++i)
    if (writePackage(folder->folderPath() + '/' + drawingName(i), drawing, Place::MustBeFree))
      qFatal("A drawing could not be written");
  auto list = [&] {
    folder->forceRefresh();
    return milliseconds([&] { folder->getFolderDescriptor(); });
  };
  double first = list();
  std::vector<double> again;
  for (int i = 0; i < rounds; ++i) again.push_back(list());
  goals::atMost("list of 500 drawings, never read before", first, 1000);
  goals::atMost("list of 500 drawings, read before", median(again), 100);
}

}  // namespace

int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  QApplication application(argc, argv);
  QTemporaryDir home;
  App app({.home = home.path()});
  Scope scope(app);
  auto canvas = make<QuilloraView>(QRectF({}, app.device.screen));
  auto store = QuilloraFileManager::fileManager();
  measureSaves(app, *store, *canvas);
  measureList(app, *store);
  return goals::exitCode();
}
