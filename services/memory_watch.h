#pragma once
// Sounds the app's `memoryLow` when the machine runs short of memory, and when the application goes out of sight.
//
// It looks at the kernel's estimate of what is available every few seconds. The kernel's own pressure notification
// would need no looking, but before Linux 6.4 only privileged programs get it.

#include <QString>

#include "services/base.h"

bool isMemoryLow(const QString& report = "/proc/meminfo");

class MemoryWatch : public Object {
 public:
  explicit MemoryWatch(QString report = "/proc/meminfo");

 private:
  void lookIn(double seconds);
  const QString report_;
};
