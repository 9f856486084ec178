#include <gtest/gtest.h>

#include "tests/support/stage.h"
#include "ui/gallery/folders/folder_stack.h"

TEST(FolderStack, AWheelTurnsCoverByCover) {
  Stage stage;
  auto stack = make<FolderStack>(stage.root().bounds());
  stage.root().addSubview(stack);
  stack->setPlaces({{StackSlot::NewFolder}, {StackSlot::NewFolder}, {StackSlot::NewFolder}}, 0);
  auto turn = [&](double delta, double wait) {
    stage.window().wheel({{500, 300}, {0, delta}});
    stage.step(wait);
    return stack->currentFolderViewIndex();
  };
  EXPECT_EQ(turn(-40, 0.1), 1);
  EXPECT_EQ(turn(-40, 0.5), 2) << "every notch counts";
  EXPECT_EQ(turn(-40, 0.5), 2);
  for (int i = 0; i < 12; ++i) EXPECT_EQ(turn(20, 1 / 60.), 1) << "one stroke on a touchpad";
  EXPECT_EQ(stack->contentOffset().x(), FolderStack::kPitch) << "it rests on a cover";
}

TEST(FolderStack, ADragEndsAtACover) {
  struct Case {
    double target, velocity;
    int started, slot;
    const char* why;
  };
  for (const Case& c :
       {Case{1120, 0, 2, 2, "at rest"}, Case{1300, 0, 2, 2, "less than half"}, Case{1410, 0, 2, 3, "more than half"},
        Case{1200, 50, 2, 3, "a flick leaves its slot"}, Case{1100, -50, 2, 1, "also backwards"},
        Case{0, -900, 0, 0, "the first one"}, Case{1680, 900, 3, 3, "the last one"}})
    EXPECT_EQ(slotAfterDrag(c.target, c.velocity, c.started, 4), c.slot) << c.why;
}
