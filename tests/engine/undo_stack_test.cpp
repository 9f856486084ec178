// The history against a plain list of states: any order of steps, groups, undo and redo ends at the same state.

#include "engine/undo/undo_stack.h"

#include <gtest/gtest.h>

#include <random>

using namespace engine;

namespace {

// A document of one number. Each step changes it and knows only how to exchange it with the other state.
struct Document {
  int value = 0;
  UndoStack stack;
  void Step(int next) {
    stack.Push("step", [&] {
      auto kept = std::make_shared<int>(value);
      value = next;
      auto swap = [this, kept] { std::swap(*kept, value); };
      return UndoActions{swap, swap};
    });
  }
};

}  // namespace

TEST(UndoStack, RandomStepsComeBackInAnyOrder) {
  for (unsigned seed = 0; seed < 50; ++seed) {
    std::mt19937 random(seed);
    Document document;
    std::vector<int> states{0};  // what undo and redo must show, one for each step
    std::size_t now = 0;
    bool waits = false;  // something has happened by itself that can't join the history yet
    for (int i = 0; i < 200; ++i) {
      const unsigned action = random() % 12;
      if (action < 4) {
        const int beforeStep = document.value;
        const bool grouped = random() % 2;
        if (grouped) {
          document.stack.OpenGroup();
          // Inside the group too: what was undone there is gone for good.
          for (unsigned n = random() % 4; n > 0; --n) {
            document.Step(static_cast<int>(random()));
            if (random() % 3 == 0) document.stack.Undo();
          }
        }
        document.Step(static_cast<int>(random()));
        if (grouped && random() % 2) {
          document.Step(static_cast<int>(random()));
          document.stack.Undo();
        }
        if (grouped) document.stack.CloseGroup();
        if (waits) states[now] = beforeStep;
        waits = false;
        states.resize(++now);
        states.push_back(document.value);
      } else if (action == 10) {
        // Something that happens by itself is part of the last step, unless that would cost what can be redone.
        if (now == 0) continue;
        const bool canRedo = now + 1 < states.size();
        document.stack.OpenGroup();
        document.Step(static_cast<int>(random()));
        document.stack.CloseGroup(UndoStack::Step::OfLast);
        EXPECT_EQ(document.stack.CanRedo(), canRedo);
        if (!canRedo) states[now] = document.value;
        waits = canRedo;
        if (waits && random() % 2) continue;
        if (waits) states[now] = document.value;  // the next push lets it join
        states.resize(now + 1);
        document.Step(static_cast<int>(random()));
        states.push_back(document.value);
        ++now;
        waits = false;
      } else if (action == 11) {
        // A tentative step costs nothing when it is taken back, and is one like any other when it is confirmed.
        const int before = document.value;
        const bool canRedo = now + 1 < states.size();
        document.stack.OpenGroup();
        document.Step(static_cast<int>(random()));
        document.stack.CloseGroup(UndoStack::Step::Tentative);
        EXPECT_TRUE(document.stack.CanUndo());
        if (random() % 2) {
          document.stack.UndoForGood(document.stack.Last());
          EXPECT_EQ(document.stack.CanRedo(), canRedo);
          ASSERT_EQ(document.value, before) << "seed " << seed << ", action " << i;
          continue;
        }
        document.stack.Confirm();
        if (waits) states[now] = before;
        waits = false;
        states.resize(++now);
        states.push_back(document.value);
      } else if (action < 7) {
        EXPECT_EQ(document.stack.CanUndo(), now > 0);
        if (now > 0) --now;
        waits = false;
        document.stack.Undo();
      } else {
        EXPECT_EQ(document.stack.CanRedo(), now + 1 < states.size());
        if (now + 1 < states.size()) ++now;
        waits = false;
        document.stack.Redo();
      }
      ASSERT_EQ(document.value, waits ? document.value : states[now]) << "seed " << seed << ", action " << i;
    }
  }
}

TEST(UndoStack, TellsWhatHappensToRecords) {
  std::string heard;
  UndoStack stack([&](UndoStack::Event event, const std::string& name) {
    heard += "SURD"[static_cast<int>(event)] + name.substr(0, name.find('#')) + " ";
  });
  const auto push = [&](const char* name) { stack.Push(name, [] { return UndoActions{}; }); };
  push("a");
  stack.OpenGroup();
  push("b");
  push("c");
  stack.CloseGroup();
  stack.Undo();
  stack.Redo();
  stack.Undo();
  push("d");
  EXPECT_EQ(heard,
            "Sa Sb Sc Sgroup "
            "Uc Ub Ugroup "
            "Rb Rc Rgroup "
            "Uc Ub Ugroup "
            "Dc Db Dgroup Sd ");
  heard.clear();
  stack.UndoForGood(stack.Last());
  EXPECT_FALSE(stack.CanRedo());
  const auto early = stack.Last();
  push("f");
  stack.UndoForGood(early);
  EXPECT_EQ(heard, "Ud Dd Sf Ua Da ") << "what came after it stays";
  heard.clear();
  stack.OpenGroup();
  push("e");
  stack.Clear();
  EXPECT_EQ(heard, "Se De Df ");
  stack.CloseGroup();
  EXPECT_FALSE(stack.CanUndo());
  stack.OpenGroup();
  stack.CloseGroup();
  EXPECT_FALSE(stack.CanUndo()) << "an empty group is no step";
}
