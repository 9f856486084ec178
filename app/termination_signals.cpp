#include "app/termination_signals.h"

#include <sys/eventfd.h>
#include <unistd.h>

#include <csignal>

namespace {
constexpr int kSignals[] = {SIGTERM, SIGINT, SIGHUP};
volatile std::sig_atomic_t bell = -1;  // a signal handler may do little more than write to a file
}  // namespace

TerminationSignals::TerminationSignals(std::function<void()> askedToEnd) {
  bell = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  if (bell < 0) {
    qWarning("Signals can't be watched: a drawing isn't saved when the system ends the program.");
    return;
  }
  QObject::connect(&notifier_, &QSocketNotifier::activated, [askedToEnd = std::move(askedToEnd)] {
    if (eventfd_t rung; eventfd_read(bell, &rung) == 0) askedToEnd();
  });
  notifier_.setSocket(int(bell));
  notifier_.setEnabled(true);
  for (int signal : kSignals) std::signal(signal, [](int) { eventfd_write(bell, 1); });
}

TerminationSignals::~TerminationSignals() {
  if (bell < 0) return;
  for (int signal : kSignals) std::signal(signal, SIG_DFL);
  notifier_.setEnabled(false);
  close(bell);
}
