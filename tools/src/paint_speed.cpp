// Measures what the window needs to paint, on this machine: name, milliseconds, goal.
// paint_speed [PIXELS A POINT [WIDTH HEIGHT]], under Xvfb: xvfb-run -a tools/paint_speed 2 1920 1080
// libraries: kit
#include <GLES2/gl2.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "kit/controls/control.h"
#include "kit/controls/scroll.h"
#include "kit/window/desktop_window.h"
#include "kit/window/surface.h"
#include "services/app.h"
#include "tools/src/goals.h"

namespace {

struct Canvas : Surface {
  using Surface::Surface;
  int frame = 0;
  bool partly = false;
  void render() override {
    ++frame;
    if (partly) showOnly({drawableWidth() / 2 + frame % 200 - 1, drawableHeight() / 2 - 40, 40, 40});
  }
  bool draw(const Target& target) override {
    const QRect part = target.part;
    glEnable(GL_SCISSOR_TEST);
    glScissor(part.x(), target.size.height() - part.y() - part.height(), part.width(), part.height());
    glClearColor(0, 0, float(frame % 100) / 100, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glDisable(GL_SCISSOR_TEST);
    return true;
  }
};

// Middle and 99th of a hundred, each from the change to the picture on the screen.
void measure(const char* name, double goal, DesktopWindow& host, int count, const std::function<void(int)>& change) {
  std::vector<double> times;
  bool shown = false;
  const auto connection = QObject::connect(&host, &QOpenGLWindow::frameSwapped, [&] { shown = true; });
  for (int i = 0; i < count; ++i) {
    QElapsedTimer timer;
    timer.start();
    shown = false;
    change(i);
    while (!shown) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    times.push_back(double(timer.nsecsElapsed()) / 1e6);
  }
  QObject::disconnect(connection);
  std::sort(times.begin(), times.end());
  goals::atMost(name, times[times.size() / 2], goal);
  goals::atMost((QByteArray(name) + ", 99 of 100 frames").data(), times[times.size() * 99 / 100], 33.);
}

}  // namespace

int main(int argc, char** argv) {
  DesktopWindow::prepare();
  QApplication application(argc, argv);
  QTemporaryDir home;
  App theApp({home.path(), {}});
  Scope scope(theApp);
  theApp.device.scale = argc > 1 ? std::atof(argv[1]) : 1;
  theApp.loop.drive();
  const auto window = make<Window>();
  DesktopWindow host(*window);
  host.framesASecond = 1000;  // the screen isn't measured
  if (argc > 3) host.resize(std::atoi(argv[2]), std::atoi(argv[3]));
  host.show();

  auto canvas = make<Canvas>(window->root().bounds());
  window->root().addSubview(canvas);
  auto bar = make<View>(QRectF(0, 100, 60, 500));
  bar->setBackgroundColor(Qt::white);
  bar->setCornerRadius(10);
  bar->setShadow({QColor(0, 0, 0, 26), 3, {}});
  window->root().addSubview(bar);
  for (int i = 0; i < 12; ++i) {
    auto label = make<Label>(QRectF(4, 40 * i, 52, 40));
    label->setText("Tool");
    bar->addSubview(label);
  }
  measure("whole canvas changes", 16, host, 200, [&](int) { canvas->setNeedsDisplay(); });
  canvas->partly = true;
  measure("stroke", 8, host, 200, [&](int) { canvas->setNeedsDisplay(); });
  measure("one label changes", 5, host, 200,
          [&](int i) { static_cast<Label&>(*bar->subviews()[3]).setText(QString::number(i)); });

  canvas->removeFromSuperview();
  auto grid = make<ScrollView>(window->root().bounds());
  window->root().insertSubviewAtIndex(grid, 0);
  constexpr int columns = 5, count = 500;
  QImage drawing(400, 300, QImage::Format_RGB32);
  for (int i = 0; i < count; ++i) {
    drawing.fill(QColor::fromHsv(i * 7 % 360, 90, 230));
    auto cell = make<ImageView>(QRectF(30 + i % columns * 195, 20 + i / columns * 165, 180, 135));
    cell->setImage(Image(drawing.copy(), 2));
    cell->setShadow({QColor(0, 0, 0, 40), 6, {0, 3}});
    cell->setCornerRadius(5);
    grid->addSubview(cell);
  }
  grid->setContentSize({1024, 40 + count / columns * 165});
  measure("gallery of 500 drawings scrolls", 16, host, 400, [&](int i) { grid->setContentOffset({0, 37. * i}); });
  return goals::exitCode();
}
