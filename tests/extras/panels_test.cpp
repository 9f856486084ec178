#include <gtest/gtest.h>

#include "extras/panels/loading_presenter.h"
#include "extras/panels/vesk_help.h"
#include "kit/overlay.h"
#include "tests/support/stage.h"

namespace {

TEST(VeskHelp, AHelpTextShowsOnceARunAndWaitsForTheOneBefore) {
  Stage stage{{.hints = true}};
  const auto paper = make<View>(stage.root().bounds());
  stage.root().addSubview(paper);
  EXPECT_FALSE(VeskHelp::showHelpForKey("never", "Text", *paper, 0));
  EXPECT_TRUE(VeskHelp::showHelpForKey("a", "Text", *paper, 2));
  EXPECT_TRUE(VeskHelp::showHelpForKey("b", "Text", *paper, 2));
  EXPECT_EQ(app().defaults.integerForKey("VeskHelp~b"), 0);
  stage.step(0.5);
  EXPECT_EQ(app().defaults.integerForKey("VeskHelp~b"), 1);
  EXPECT_TRUE(cancelTopOverlay());
  EXPECT_FALSE(VeskHelp::showHelpForKey("a", "Text", *paper, 2));
  app().defaults.set("ContextualHelpDisabled", true);
  EXPECT_FALSE(VeskHelp::showHelpForKey("c", "Text", *paper, 2));
}

TEST(LoadingPresenter, StaysForAnOperationThatBeginsWhileItFades) {
  Stage stage;
  auto presenter = make<LoadingPresenter>();
  presenter->show("Saving");
  presenter->hide();
  stage.step(0.05);
  presenter->show();
  stage.step(1);
  ASSERT_TRUE(isScreenCovered());
  EXPECT_EQ(presenter->backView()->alpha(), 1);
  presenter->hide();
  presenter->hide();
  presenter = nullptr;
  stage.step(1);
  EXPECT_TRUE(stage.root().subviews().isEmpty());
}

}  // namespace
