#pragma once
// The system asks the program to end: with the session, or from a terminal. While this object lives the program isn't
// ended there and then, but told in its main loop. There can be one at a time.

#include <QSocketNotifier>
#include <functional>

class TerminationSignals {
 public:
  explicit TerminationSignals(std::function<void()> askedToEnd);
  ~TerminationSignals();

 private:
  QSocketNotifier notifier_{QSocketNotifier::Read};
};
