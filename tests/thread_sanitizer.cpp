// What the thread sanitizer can't see by itself. The preset "tsan" links this into the tests.

#include <sanitizer/tsan_interface.h>

#include <QThreadPool>
#include <cstdarg>

// Qt, the GL driver and the sound library aren't instrumented: what they do with memory and locks isn't judged.
extern "C" const char* __tsan_default_options() { return "ignore_noninstrumented_modules=1"; }

// QProcess lets the child run in our memory until it is another program, while this thread waits. The sanitizer takes
// that for a fork, and fails.
extern "C" int __clone(int (*run)(void*), void* stack, int flags, void* argument, ...);
extern "C" int clone(int (*run)(void*), void* stack, int flags, void* argument, ...) {
  std::va_list more;
  va_start(more, argument);
  auto* const parent = va_arg(more, void*);
  auto* const storage = va_arg(more, void*);
  auto* const child = va_arg(more, void*);
  va_end(more);
  return __clone(run, stack, flags, argument, parent, storage, child);
}

namespace {

char pool;  // stands for the lock of Qt's thread pool, by which a job gets what was written before it was handed over

struct Job : QRunnable {
  explicit Job(std::function<void()> work) : work(std::move(work)) {}
  void run() override {
    __tsan_acquire(&pool);
    work();
    __tsan_release(&pool);
  }
  std::function<void()> work;
};

}  // namespace

void QThreadPool::start(std::function<void()> work, int priority) {
  const auto job = std::make_unique<Job>(std::move(work)).release();  // the pool deletes it
  __tsan_release(&pool);
  start(job, priority);
}
