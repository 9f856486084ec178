#pragma once
// The one clock of the application. Delays, animations, long presses and gliding scrolls run on it;
// tests step it by hand, so that ten seconds pass in a millisecond.

#include <functional>
#include <memory>

#include "services/base.h"

enum class Priority { Low, Normal, High, Save };  // a save has workers of its own, whatever the others do

class Loop {
 public:
  using Call = std::function<void()>;
  Loop();
  ~Loop();
  Loop(const Loop&) = delete;

  double now() const;      // seconds
  void post(Call call);    // from any thread; always a later turn
  void onMain(Call call);  // at once on the main thread, posted from any other

  // A named call replaces the pending one of the same owner and name; calls without a name pile up.
  // A dead owner's calls don't run. To keep something alive until the call, capture a Ref.
  // Equal due times run in the order asked.
  void after(double seconds, Object* owner, const char* name, Call call);
  void every(double seconds, Object* owner, const char* name, Call call);
  void cancel(Object* owner, const char* name = nullptr);  // null: all calls of this owner

  // `job` runs on a pool thread with values of its own, then `then` on the main thread.
  void work(Priority priority, Call job, Call then = {});

  // The application lets a timer of the window system turn the loop at the right moments.
  void drive();
  // Tests let time pass, and let workers finish (with everything that they post). Without waiting for delays.
  void step(double seconds);
  void settle();
  void waitForWorkers();  // before what they use goes

 private:
  struct State;
  std::unique_ptr<State> state_;
};
Loop& loop();  // of the current app

// Jobs that must not run all at once; `atOnce` of them do, in the order added.
// Letting go of the queue drops nothing: what was added still runs.
class Queue : public Object {
 public:
  explicit Queue(int atOnce = 1, Loop& on = loop());
  void add(Loop::Call job, Loop::Call then = {});
  int pending() const;

 private:
  struct State;
  std::shared_ptr<State> state_;
};
