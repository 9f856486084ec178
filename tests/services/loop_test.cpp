#include "services/loop.h"

#include <gtest/gtest.h>

#include <QStringList>
#include <QTemporaryDir>
#include <future>
#include <thread>

#include "services/app.h"

namespace {

class LoopTest : public testing::Test {
 protected:
  QTemporaryDir home;
  App theApp{{home.path(), {}}};
  Scope scope{theApp};
  QStringList heard;
  Loop::Call say(const QString& word) {
    return [this, word] { heard += word; };
  }
};

struct Thing : Object {
  explicit Thing(QStringList& heard) : heard(heard) {}
  ~Thing() override { heard += std::this_thread::get_id() == main ? "gone on main" : "gone elsewhere"; }
  QStringList& heard;
  std::thread::id main = std::this_thread::get_id();
};

}  // namespace

TEST_F(LoopTest, CallsComeInOrderAndOnce) {
  auto owner = make<Object>();
  loop().after(0.2, owner.get(), nullptr, say("late"));
  loop().after(0.1, owner.get(), nullptr, say("first"));
  loop().after(0.1, owner.get(), nullptr, say("second"));
  loop().after(0.1, owner.get(), "lock", say("replaced"));
  loop().after(0.3, owner.get(), "lock", say("lock"));
  loop().after(0.1, owner.get(), "other", say("cancelled"));
  loop().cancel(owner.get(), "other");
  loop().step(0.09);
  EXPECT_EQ(heard, QStringList());
  loop().step(1);
  EXPECT_EQ(heard, QStringList({"first", "second", "late", "lock"}));
}

TEST_F(LoopTest, ADeadOwnersCallsDontRun) {
  auto owner = make<Object>();
  loop().after(0.1, owner.get(), nullptr, say("late"));
  loop().every(0.1, owner.get(), "tick", [&] {
    heard += "tick";
    if (heard.size() == 3) owner.reset();
  });
  loop().step(1);
  EXPECT_EQ(heard, QStringList({"late", "tick", "tick"}));
}

TEST_F(LoopTest, ARepeatedCallCanCancelItself) {
  auto owner = make<Object>();
  loop().every(0.1, owner.get(), "tick", [&] {
    heard += "tick";
    loop().cancel(owner.get());
  });
  loop().step(1);
  EXPECT_EQ(heard.size(), 1);
}

TEST_F(LoopTest, PostedCallsWaitForALaterTurn) {
  loop().post([&] {
    loop().post(say("inner"));
    heard += "outer";
  });
  EXPECT_TRUE(heard.isEmpty());
  loop().settle();
  EXPECT_EQ(heard, QStringList({"outer", "inner"}));
}

TEST_F(LoopTest, TheLastReferenceMayBeDroppedOnAWorker) {
  auto thing = make<Thing>(heard);
  Weak<Thing> known(thing);
  loop().work(
      Priority::Normal, [thing = std::move(thing)]() mutable { thing.reset(); }, say("done"));
  loop().settle();
  EXPECT_FALSE(known);
  EXPECT_EQ(heard.filter("gone"), QStringList("gone on main"));
  EXPECT_TRUE(heard.contains("done"));
}

TEST_F(LoopTest, WhatIsLetGoInACallLivesUntilTheTurnEnds) {
  auto thing = make<Thing>(heard);
  Weak<Thing> known(thing);
  loop().post([&] {
    Thing* sender = thing.get();
    thing.reset();
    EXPECT_FALSE(known);
    EXPECT_FALSE(known.lock());
    sender->heard += "still there";
  });
  loop().settle();
  EXPECT_EQ(heard, QStringList({"still there", "gone on main"}));
}

TEST_F(LoopTest, AQueueRunsSoManyAtOnceAndKeepsTheOrder) {
  std::atomic<int> running = 0, most = 0;
  auto queue = make<Queue>(2);
  for (int i = 0; i < 6; ++i)
    queue->add(
        [&] {
          int now = ++running;
          for (int seen = most; seen < now && !most.compare_exchange_weak(seen, now);) {
          }
          std::this_thread::sleep_for(std::chrono::milliseconds(5));
          --running;
        },
        say(QString::number(i)));
  EXPECT_EQ(queue->pending(), 6);
  queue.reset();  // drops nothing
  loop().settle();
  EXPECT_EQ(heard.size(), 6);
  EXPECT_LE(most, 2);
}

TEST_F(LoopTest, ASaveHasAWorkerWhateverElseIsGoingOn) {
  std::promise<void> end;
  const std::shared_future<void> held = end.get_future();
  std::atomic<bool> saved = false;
  for (Priority priority : {Priority::Low, Priority::Normal, Priority::High})
    for (int i = 0; i < 100; ++i) loop().work(priority, [held = held] { held.wait(); });
  loop().work(Priority::Save, [&] { saved = true; });
  for (int i = 0; i < 500 && !saved; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
  EXPECT_TRUE(saved);
  end.set_value();
}

TEST_F(LoopTest, WhatAWorkerHasDoneWaitsForNoOtherThatHangs) {
  loop().drive();
  std::promise<void> told;
  auto hangs = [hears = told.get_future()] { return hears.wait_for(std::chrono::seconds(20)); };
  auto ended = std::future_status::deferred;
  loop().work(Priority::Normal, [&] { ended = hangs(); });
  loop().work(
      Priority::Save, [] {}, [&] { told.set_value(); });
  loop().settle();
  EXPECT_EQ(ended, std::future_status::ready);
}

TEST_F(LoopTest, AnInterfaceCanBeKnownFromItsConstructor) {
  struct Listener {
    virtual ~Listener() = default;
    virtual int answer() { return 1; }
  };
  struct Speaker : Object, Listener {
    Speaker(Delegate<Listener>& delegate) { delegate = Delegate<Listener>(this); }
    int answer() override { return 2; }
  };
  Delegate<Listener> delegate;
  EXPECT_EQ(delegate->answer(), 1);
  auto speaker = make<Speaker>(delegate);
  EXPECT_EQ(delegate->answer(), 2);
  speaker.reset();
  EXPECT_EQ(delegate->answer(), 1);
}

TEST_F(LoopTest, ClosingWaitsForWhatIsBeingSaved) {
  int save = theApp.beginBackgroundTask(say("takes long"));
  theApp.close(say("quit"), say("waiting"));
  loop().step(9);
  EXPECT_EQ(heard, QStringList());
  loop().step(2);
  EXPECT_EQ(heard, QStringList({"takes long", "waiting"}));
  theApp.endBackgroundTask(save);
  loop().step(20);
  EXPECT_EQ(heard, QStringList({"takes long", "waiting", "quit"}));
}
