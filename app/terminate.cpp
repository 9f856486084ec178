#include "app/terminate.h"

#include <sys/socket.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QSocketNotifier>
#include <csignal>

namespace {
int wake[2];  // a signal handler may do little more than write
}

void whenAskedToTerminate(std::function<void()> end) {
  if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, wake) != 0) return;
  auto* notifier = new QSocketNotifier(wake[0], QSocketNotifier::Read, qApp);
  QObject::connect(notifier, &QSocketNotifier::activated, [end = std::move(end)] {
    char signal;
    if (read(wake[0], &signal, 1) == 1) end();
  });
  for (int signal : {SIGTERM, SIGINT, SIGHUP})
    std::signal(signal, [](int) { [[maybe_unused]] auto written = write(wake[1], "", 1); });
}
