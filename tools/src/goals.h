#pragma once
// A benchmark prints a line for each figure with its goal, and ends with goals::exitCode(): 1 if it missed one.

#include <cstdio>
#include <string>

namespace goals {

inline bool allMet = true;
inline int exitCode() { return allMet ? 0 : 1; }

// For figures that are printed in another form: what to put behind them.
inline const char* judge(bool met) {
  allMet = allMet && met;
  return met ? "" : "   MISSED";
}

inline void print(const std::string& name, double value, const char* unit, const char* sign, double goal, bool met) {
  std::printf("%-56s %9.2f %-5s %s %g%s\n", name.c_str(), value, unit, sign, goal, judge(met));
  std::fflush(stdout);
}

inline void atMost(const std::string& name, double value, double goal, const char* unit = "ms") {
  print(name, value, unit, "<=", goal, value <= goal);
}

inline void atLeast(const std::string& name, double value, double goal, const char* unit = "") {
  print(name, value, unit, ">=", goal, value >= goal);
}

}  // namespace goals
