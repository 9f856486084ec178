#pragma once
#include <functional>

// The system asks the program to end: with the session, or from a terminal. `end` is called in the main loop.
void whenAskedToTerminate(std::function<void()> end);
