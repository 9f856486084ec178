#include "app/display_loss.h"

#include <X11/ICE/ICElib.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QThread>
#include <csignal>
#include <cstdlib>
#include <thread>

#include "app/x11_calls.h"
#include "document/drawing_host.h"
#include "kit/window/gles.h"
#include "services/app.h"
#include "sharing/upload/sharers.h"
#include "ui/canvas/import/import_host.h"

namespace {

QtMessageHandler previousHandler = nullptr;
IceIOErrorHandler previousIceHandler = nullptr;

bool tellsOfLostDisplay(const QString& message) {
  return message.startsWith("The X11 connection broke") || message.startsWith("The Wayland connection");
}

// Nothing is destroyed on the way out: every context would ask the display.
[[noreturn]] void saveAndEnd() {
  for (int signal : {SIGALRM, SIGSEGV, SIGBUS, SIGABRT}) std::signal(signal, [](int) { std::_Exit(EXIT_FAILURE); });
  ::alarm(kSecondsWithoutDisplay);

  // Without a canvas no save can take blank pixels for the drawing; one that has its pixels goes on.
  Gles* gles = Gles::shared();
  if (!gles || !gles->givesPixelsBack()) drawingHost().canvas = nullptr;
  importHost()->layDown();
  app().setInBackground(true);  // so that the save waits for no stroke's end
  app().willTerminate();
  sharers().sharingQueue.letApplicationEnd();  // without the toolkit's loop no answer comes
  do {
    loop().settle();
  } while (app().hasBackgroundTasks());
  app().defaults.synchronize();
  std::_Exit(EXIT_FAILURE);
}

void handle(QtMsgType type, const QMessageLogContext& context, const QString& message) {
  previousHandler(type, context, message);
  if (!tellsOfLostDisplay(message)) return;
  if (QThread::currentThread() == qApp->thread()) saveAndEnd();
  // The plug-in for Wayland says it on a thread of its own, and ends the process when that goes on.
  QMetaObject::invokeMethod(qApp, saveAndEnd, Qt::QueuedConnection);
  std::this_thread::sleep_for(std::chrono::seconds(kSecondsWithoutDisplay));
}

}  // namespace

DisplayLossRescue::DisplayLossRescue() {
  std::signal(SIGPIPE, SIG_IGN);  // whoever writes to a display that is gone hears it from the call
  letX11CallsEnd();
  previousHandler = qInstallMessageHandler(handle);
  previousIceHandler = IceSetIOErrorHandler([](IceConn) { saveAndEnd(); });
}

DisplayLossRescue::~DisplayLossRescue() {
  IceSetIOErrorHandler(previousIceHandler);
  qInstallMessageHandler(previousHandler);
}
