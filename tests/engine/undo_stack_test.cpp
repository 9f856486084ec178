// The history against a plain list of states: any order of steps, groups, undo and redo ends at the same state.

#include "engine/undo_stack.h"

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
    std::vector<int> held;  // states after steps that wait for the next push
    const auto join = [&] {
      states.resize(now + 1);
      states.insert(states.end(), held.begin(), held.end());
      now = states.size() - 1;
      held.clear();
    };
    for (int i = 0; i < 200; ++i) {
      const unsigned action = random() % 11;
      if (action < 4) {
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
        join();
        states.push_back(document.value);
        ++now;
      } else if (action == 10) {
        // Something that happens by itself: a step like any other, unless it would cost what can be redone.
        document.stack.OpenGroup();
        document.Step(static_cast<int>(random()));
        document.stack.CloseGroup(true);
        held.push_back(document.value);
        EXPECT_EQ(document.stack.CanRedo(), now + 1 < states.size());
        if (now + 1 == states.size()) join();
      } else if (action < 7) {
        EXPECT_EQ(document.stack.CanUndo(), now > 0);
        if (now > 0) --now;
        held.clear();
        document.stack.Undo();
      } else {
        EXPECT_EQ(document.stack.CanRedo(), now + 1 < states.size());
        if (now + 1 < states.size()) ++now;
        held.clear();
        document.stack.Redo();
      }
      ASSERT_EQ(document.value, held.empty() ? states[now] : held.back()) << "seed " << seed << ", action " << i;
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
  stack.UndoForGood();
  EXPECT_FALSE(stack.CanRedo());
  stack.OpenGroup();
  push("e");
  stack.Clear();
  EXPECT_EQ(heard, "Ud Dd Se De Da ");
  EXPECT_FALSE(stack.CanUndo() || stack.HasOpenGroup());
  stack.OpenGroup();
  stack.CloseGroup();
  EXPECT_FALSE(stack.CanUndo()) << "an empty group is no step";
}
