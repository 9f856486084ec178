#pragma once
// The stroke that everything is measured with: one closed curve inside a square canvas in ten seconds of drawing.

#include <cmath>
#include <ctime>
#include <numbers>

struct ReferenceSample {
  double milliseconds, x, y, pressure;  // canvas pixels
};

constexpr int kReferenceSamples = 2400;  // of one curve, at 240 a second

inline ReferenceSample referenceSample(int index, double canvas) {
  const double turn = 2 * std::numbers::pi * index / kReferenceSamples, middle = canvas / 2, reach = canvas * 0.42;
  return {index / 0.24, middle + reach * std::sin(3 * turn), middle + reach * std::sin(4 * turn + 0.7),
          0.6 + 0.4 * std::sin(11 * turn)};
}

// Processor time of all threads: other programs on the machine don't lengthen it as they do the clock's.
inline double processorSeconds() {
  timespec time;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return double(time.tv_sec) + double(time.tv_nsec) * 1e-9;
}
