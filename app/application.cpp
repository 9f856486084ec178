#include "app/application.h"

#include <cstdio>
#include <cstdlib>

#include "app/delegate.h"
#include "app/main_window.h"
#include "app/termination_signals.h"
#include "services/app.h"
#include "services/memory_watch.h"

namespace {

// The toolkit would use a whole paragraph, and end as if it had crashed.
void sayThatNoDisplayAnswers(QtMsgType type, const QMessageLogContext&, const QString&) {
  if (type != QtFatalMsg) return;
  std::fprintf(stderr, "The display %s can't be reached: start the application in a desktop session, as its user.\n",
               qPrintable(qEnvironmentVariable("DISPLAY")));
  std::_Exit(1);
}

}  // namespace

void QuilloraApplication::prepare() {
  DesktopWindow::prepare();
  qInstallMessageHandler(sayThatNoDisplayAnswers);
}

QuilloraApplication::QuilloraApplication(int& argc, char** argv) : QApplication(argc, argv) {
  qInstallMessageHandler(nullptr);  // a display has answered
  setApplicationName("Quillora");
  setApplicationDisplayName("Quillora");
  options_.setApplicationDescription("A drawing and painting application.");
  options_.addOptions({{"device", "Shows the form for a <kind> of device: tablet or phone.", "kind", "tablet"},
                       {"scale", "Draws with so many <pixels> a point; 1 is quicker without a GPU.", "pixels", "2"},
                       {"version", "Tells the version."}});
  options_.addPositionalArgument("files", "Pictures, Photoshop files or packages that become drawings.", "[files...]");
  options_.addHelpOption();
  options_.process(*this);
}

void QuilloraApplication::describe(Device& device) const {
  device.become(options_.value("device") == "phone" ? Idiom::Phone : Idiom::Tablet);
  device.scale = std::clamp(options_.value("scale").toDouble(), 1., 3.);
}

int QuilloraApplication::run() {
  if (options_.isSet("version")) {
    std::puts(qPrintable(DrawingPimmAppDelegate::appVersionString()));
    return 0;
  }
  loop().drive();
  const auto window = make<Window>();
  auto delegate = make<DrawingPimmAppDelegate>();
  delegate->applicationDidFinishLaunching(*window);

  MainWindow mainWindow(*window);
  const TerminationSignals termination([&] { mainWindow.close(); });
  const auto memory = make<MemoryWatch>();
  mainWindow.show();
  app().didBecomeActive();
  delegate->applicationOpenFiles(options_.positionalArguments());
  const int result = exec();

  delegate = nullptr;  // the canvas goes while the window's drawing context is still there
  loop().settle();
  return result;
}
