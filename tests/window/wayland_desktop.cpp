#include "tests/window/wayland_desktop.h"

#include <unistd.h>

#include <QFile>
#include <QThread>
#include <csignal>
#include <stdexcept>

namespace {

// Without the display's touch screen, for which the application would teach its gestures first. The others are called
// so in older versions, and then so.
constexpr char kSettings[] = R"(
output X11-1 resolution 1024x768
default_border none
xwayland disable
bindsym F1 workspace 1
bindsym F2 workspace 2
bindsym F3 focus parent
bindsym F4 focus child
seat seat0 fallback false
seat seat0 attach "0:0:X11_pointer"
seat seat0 attach "0:0:X11_keyboard"
seat seat0 attach "0:0:x11-pointer"
seat seat0 attach "0:0:x11-keyboard"
)";

}  // namespace

WaylandDesktop::WaylandDesktop() {
  QFile settings(folder_.filePath("settings"));
  settings.open(QIODevice::WriteOnly);
  settings.write(kSettings);
  settings.close();
  const QString authority = folder_.filePath("authority");  // for the display; the given one may be ours alone
  QFile::copy(qEnvironmentVariable("XAUTHORITY"), authority);

  QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
  environment.insert("XDG_RUNTIME_DIR", folder_.path());
  environment.insert("XAUTHORITY", authority);
  environment.insert("WLR_BACKENDS", "x11");
  environment.insert("WLR_RENDERER", "pixman");
  compositor_.setProcessEnvironment(environment);
  compositor_.setStandardErrorFile(QProcess::nullDevice());

  QStringList arguments{"--pdeathsig", "KILL"};
  if (geteuid() == 0) {  // it refuses to run as root
    QProcess::execute("chown", {"-R", "nobody", folder_.path()});
    arguments << "--reuid=nobody"
              << "--regid=nogroup"
              << "--clear-groups";
  }
  compositor_.start("setpriv", arguments << "sway"
                                         << "--config" << settings.fileName());
  while (!QFile::exists(socket()))
    if (compositor_.waitForFinished(20) || compositor_.state() == QProcess::NotRunning)
      throw std::runtime_error("The Wayland compositor didn't start");
}

QString WaylandDesktop::socket() const { return folder_.filePath("wayland-1"); }

WaylandDesktop::~WaylandDesktop() { crash(); }

void WaylandDesktop::addTo(QProcessEnvironment& environment) const {
  environment.insert("WAYLAND_DISPLAY", socket());
  environment.remove("QT_QPA_PLATFORM");
}

void WaylandDesktop::standStill(int milliseconds) {
  kill(pid_t(compositor_.processId()), SIGSTOP);
  QThread::msleep(milliseconds);
  kill(pid_t(compositor_.processId()), SIGCONT);
}

void WaylandDesktop::crash() {
  compositor_.kill();
  compositor_.waitForFinished();
}

void WaylandDesktop::end() {
  compositor_.terminate();
  compositor_.waitForFinished();
}
