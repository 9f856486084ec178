#include <malloc.h>

#include <QApplication>
#include <QCommandLineParser>
#include <QKeyEvent>
#include <cstdio>
#include <cstdlib>

#include "app/delegate.h"
#include "app/terminate.h"
#include "kit/host.h"
#include "services/app.h"
#include "services/language_manager.h"

namespace {

// The toolkit would use a whole paragraph, and end as if it had crashed.
void sayThatNoDisplayAnswers(QtMsgType type, const QMessageLogContext&, const QString&) {
  if (type != QtFatalMsg) return;
  std::fprintf(stderr, "The display %s can't be reached: start the application in a desktop session, as its user.\n",
               qPrintable(qEnvironmentVariable("DISPLAY")));
  std::_Exit(1);
}

}  // namespace

int main(int argc, char** argv) {
  // Memory for whole layers goes back to the system when it is freed. Otherwise an evening in which many drawings are
  // opened fills the heap with holes, which end at three times of what is in use.
  mallopt(M_MMAP_THRESHOLD, 4 << 20);
  Host::prepare();
  const auto usual = qInstallMessageHandler(sayThatNoDisplayAnswers);
  QApplication application(argc, argv);
  qInstallMessageHandler(usual);
  QApplication::setApplicationName("Quillora");
  QApplication::setApplicationDisplayName("Quillora");

  QCommandLineParser options;
  options.setApplicationDescription("A drawing and painting application.");
  const QCommandLineOption device("device", "Shows the form for a <kind> of device: tablet or phone.", "kind",
                                  "tablet");
  const QCommandLineOption scale("scale", "Draws with so many <pixels> a point; 1 is quicker without a GPU.", "pixels",
                                 "2");
  options.addOptions({device, scale});
  options.addHelpOption();
  options.process(application);

  App record;
  Scope scope(record);
  record.device.become(options.value(device) == "phone" ? Idiom::Phone : Idiom::Tablet);
  record.device.scale = std::clamp(options.value(scale).toDouble(), 1., 3.);
  record.loop.drive();
  LanguageManager::setupCurrentLanguage();

  const auto window = make<Window>();
  auto delegate = make<DrawingPimmAppDelegate>();
  Host host(*window);
  host.onClose = [&, saved = false]() mutable {
    if (!saved)
      delegate->quit([&] {
        saved = true;
        host.close();
      });
    return saved;
  };
  host.onKey = [&](const QKeyEvent& key) {
    if (key.matches(QKeySequence::Undo)) return delegate->viewController().undo(), true;
    if (key.matches(QKeySequence::Redo)) return delegate->viewController().redo(), true;
    return false;
  };
  QObject::connect(&application, &QGuiApplication::applicationStateChanged, &host, [&](Qt::ApplicationState state) {
    if (state != Qt::ApplicationActive && delegate) delegate->applicationWillResignActive();
  });
  whenAskedToTerminate([&] { host.close(); });
  delegate->applicationDidFinishLaunching(*window);
  host.show();
  record.didBecomeActive();
  delegate->viewController().viewControllerDidBecomeActive();
  const int result = QApplication::exec();
  delegate = nullptr;
  record.loop.settle();
  return result;
}
