#pragma once
#include <functional>

// `write` runs on a worker that only saves, then `done` on the main thread. The user hears of a disk that hangs.
void saveOnWorker(std::function<void()> write, std::function<void()> done);
