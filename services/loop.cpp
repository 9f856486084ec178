#include "services/loop.h"

#include <QCoreApplication>
#include <QMutex>
#include <QThreadPool>
#include <QTimer>
#include <algorithm>
#include <chrono>
#include <cmath>
#include <deque>
#include <map>
#include <thread>

#include "services/deferred_delete.h"

namespace {

constexpr double kStandstill = 0.1, kInputComesIn = 0.02;  // seconds
constexpr int kFewestWorkers = 4;                          // a drive that hangs keeps some
constexpr int kRestlessTurns = 100000;  // so often in a row without time passing: something posts itself for ever

double clockSeconds() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

struct Entry {
  Weak<Object> alive;
  Object* owner = nullptr;  // null: nobody's, always runs
  std::string name;
  Loop::Call call;
  double interval = 0;  // above 0: again and again
  bool cancelled = false;

  bool belongsTo(Object* who, const char* what) const { return owner == who && (!what || name == what); }
};

struct Due {
  double time;
  long long number;  // in the order asked
  auto operator<=>(const Due&) const = default;
};

struct BinContent {
  QMutex mutex;
  std::vector<Object*> objects;
  int loops = 0;
  std::function<void()> wake;  // turns the driven loop soon
};
BinContent& pendingObjects() {
  static BinContent content;
  return content;
}

}  // namespace

void deferred_delete::add(Object* object) {
  {
    QMutexLocker lock(&pendingObjects().mutex);
    if (pendingObjects().loops > 0) {
      if (pendingObjects().objects.empty() && pendingObjects().wake) pendingObjects().wake();
      pendingObjects().objects.push_back(object);
      return;
    }
  }
  delete object;
}

void deferred_delete::empty() {
  for (;;) {
    std::vector<Object*> objects;
    {
      QMutexLocker lock(&pendingObjects().mutex);
      objects.swap(pendingObjects().objects);
    }
    if (objects.empty()) return;
    for (Object* object : objects) delete object;
  }
}

struct Loop::State {
  mutable QMutex mutex;  // for `entries`, `number` and `steppedTime`
  std::map<Due, std::shared_ptr<Entry>> entries;
  long long number = 0;
  double steppedTime = 0;
  std::shared_ptr<Entry> running;
  std::thread::id mainThread = std::this_thread::get_id();
  QThreadPool workers, savers;
  std::unique_ptr<QTimer> timer;  // only when the window system drives the loop
  double inputUntil = 0;          // above 0: the loop waits for the input of a standstill

  double now() const {
    if (timer) return clockSeconds();
    QMutexLocker lock(&mutex);
    return steppedTime;
  }

  void add(double time, std::shared_ptr<Entry> entry) {
    {
      QMutexLocker lock(&mutex);
      entries.emplace(Due{time, number++}, std::move(entry));
    }
    wake();
  }

  void wake() {
    if (timer)
      QMetaObject::invokeMethod(
          timer.get(), [this] { arm(); }, Qt::QueuedConnection);
  }

  std::optional<double> nextTime() const {
    QMutexLocker lock(&mutex);
    if (entries.empty()) return {};
    return entries.begin()->first.time;
  }

  void arm() {
    auto next = nextTime();
    if (!next) return timer->stop();
    timer->start(int(std::clamp(std::ceil((std::max(*next, inputUntil) - clockSeconds()) * 1000), 0.0, 1e9)));
  }

  // While the program stood still, the user went on, and that has to be heard first: a finger that has moved since is
  // no long press.
  void turnInTime() {
    const auto next = nextTime();
    const double now = clockSeconds();
    const bool stoodStill = inputUntil == 0 && next && now - *next > kStandstill;
    inputUntil = stoodStill ? now + kInputComesIn : 0;
    if (!stoodStill) turn();
    arm();
  }

  // Runs what is due now. What these calls ask for waits for the next turn.
  void turn() {
    double time = now();
    QMutexLocker lock(&mutex);
    long long limit = number;
    lock.unlock();
    for (;;) {
      lock.relock();
      auto next = std::find_if(entries.begin(), entries.end(), [&](auto& e) { return e.first.number < limit; });
      if (next == entries.end() || next->first.time > time) break;
      Due due = next->first;
      running = std::move(next->second);
      entries.erase(next);
      lock.unlock();
      if (!running->owner || running->alive) {
        running->call();
        if (running->interval > 0 && !running->cancelled && (!running->owner || running->alive))
          add(std::max(due.time + running->interval, time), running);  // missed ones aren't made up for
      }
      running.reset();
    }
    lock.unlock();
    deferred_delete::empty();
  }

  bool areWorkersDone() {
    constexpr int kLook = 10;  // milliseconds
    return workers.waitForDone(kLook) && savers.waitForDone(kLook);
  }

  void turnUntilAtRest() {
    for (int turns = 0;; ++turns) {
      if (turns == kRestlessTurns) qFatal("The loop never comes to rest: a call asks for itself again at once.");
      auto next = nextTime();
      if (!next || *next > now()) break;
      turn();
    }
    deferred_delete::empty();
  }
};

Loop::Loop() : state_(std::make_unique<State>()) {
  state_->workers.setMaxThreadCount(std::max(kFewestWorkers, state_->workers.maxThreadCount()));
  QMutexLocker lock(&pendingObjects().mutex);
  ++pendingObjects().loops;
}

Loop::~Loop() {
  waitForWorkers();
  if (state_->timer) {
    QMutexLocker lock(&pendingObjects().mutex);
    pendingObjects().wake = {};
  }
  while (!state_->entries.empty()) {  // their destruction may ask for more
    auto entries = std::move(state_->entries);
    state_->entries.clear();
    entries.clear();
    deferred_delete::empty();
  }
  deferred_delete::empty();
  QMutexLocker lock(&pendingObjects().mutex);
  --pendingObjects().loops;
}

double Loop::now() const { return state_->now(); }

void Loop::post(Call call) {
  auto entry = std::make_shared<Entry>();
  entry->call = std::move(call);
  state_->add(state_->now(), std::move(entry));
}

void Loop::onMain(Call call) {
  if (std::this_thread::get_id() == state_->mainThread)
    call();
  else
    post(std::move(call));
}

void Loop::after(double seconds, Object* owner, const char* name, Call call) {
  if (name) cancel(owner, name);
  state_->add(now() + std::max(seconds, 0.0),
              std::make_shared<Entry>(Entry{Weak<Object>(owner), owner, name ? name : "", std::move(call)}));
}

void Loop::every(double seconds, Object* owner, const char* name, Call call) {
  if (name) cancel(owner, name);
  double interval = std::max(seconds, 0.001);
  state_->add(now() + interval,
              std::make_shared<Entry>(Entry{Weak<Object>(owner), owner, name ? name : "", std::move(call), interval}));
}

void Loop::cancel(Object* owner, const char* name) {
  std::vector<std::shared_ptr<Entry>> cancelled;  // destroyed outside the lock: they may hold the last reference
  QMutexLocker lock(&state_->mutex);
  std::erase_if(state_->entries, [&](auto& item) {
    if (!item.second->belongsTo(owner, name)) return false;
    cancelled.push_back(item.second);
    return true;
  });
  lock.unlock();
  if (state_->running && state_->running->belongsTo(owner, name)) state_->running->cancelled = true;
}

void Loop::work(Priority priority, Call job, Call then) {
  auto run = [this, job = std::move(job), then = std::move(then)]() mutable {
    job();
    job = {};  // its values end here, before anybody hears that it is done
    if (then) post(std::move(then));
  };
  (priority == Priority::Save ? state_->savers : state_->workers).start(std::move(run), int(priority));
}

void Loop::drive() {
  auto timer = std::make_unique<QTimer>();
  timer->setSingleShot(true);
  timer->setTimerType(Qt::PreciseTimer);
  double shift = clockSeconds() - now();
  QMutexLocker lock(&state_->mutex);
  std::map<Due, std::shared_ptr<Entry>> entries;
  for (auto& [due, entry] : state_->entries) entries.emplace(Due{due.time + shift, due.number}, entry);
  state_->entries = std::move(entries);
  state_->timer = std::move(timer);
  lock.unlock();
  QObject::connect(state_->timer.get(), &QTimer::timeout, [state = state_.get()] { state->turnInTime(); });
  QMutexLocker binLock(&pendingObjects().mutex);
  pendingObjects().wake = [state = state_.get()] {
    QMetaObject::invokeMethod(
        state->timer.get(),
        [state] {
          deferred_delete::empty();
          state->arm();
        },
        Qt::QueuedConnection);
  };
  state_->wake();
}

void Loop::step(double seconds) {
  double end = now() + seconds;
  for (;;) {
    state_->turnUntilAtRest();
    auto next = state_->nextTime();
    double time = next ? std::min(*next, end) : end;
    QMutexLocker lock(&state_->mutex);
    if (state_->steppedTime >= end) break;
    state_->steppedTime = time;
  }
}

void Loop::waitForWorkers() {
  state_->workers.waitForDone();
  state_->savers.waitForDone();
}

void Loop::settle() {
  for (;;) {
    state_->turnUntilAtRest();
    // On the application's own clock, what one worker has done doesn't wait for another that hangs.
    if (state_->timer && !state_->areWorkersDone()) continue;
    waitForWorkers();
    const auto next = state_->nextTime();
    if (!next || *next > now()) return;
  }
}

struct Queue::State {
  struct Job {
    Loop::Call run, then;
  };
  Loop& loop;
  int atOnce, running = 0;
  std::deque<Job> waiting;

  static void next(const std::shared_ptr<State>& state) {
    while (state->running < state->atOnce && !state->waiting.empty()) {
      Job job = std::move(state->waiting.front());
      state->waiting.pop_front();
      ++state->running;
      state->loop.work(Priority::Normal, std::move(job.run), [state, then = std::move(job.then)] {
        --state->running;
        next(state);
        if (then) then();
      });
    }
  }
};

Queue::Queue(int atOnce, Loop& on) : state_(std::make_shared<State>(on, atOnce)) {}

void Queue::add(Loop::Call job, Loop::Call then) {
  state_->waiting.push_back({std::move(job), std::move(then)});
  State::next(state_);
}

int Queue::pending() const { return int(state_->waiting.size()) + state_->running; }
