#include "kit/overlay.h"

#include <gtest/gtest.h>

#include "kit/controller.h"
#include "kit/controls/alert.h"
#include "tests/support/stage.h"

namespace {

TEST(Overlays, KeysGoToTheTopmostAndNeverPastAModalOne) {
  Stage stage;
  QStringList heard;
  const auto says = [&](const char* word) { return [&heard, word] { heard << word; }; };
  const auto bar = make<View>(), card = make<View>(), sheet = make<View>();
  for (const auto& view : {bar, card, sheet}) stage.root().addSubview(view);
  presentOverlay(*card, {.cancel = says("card"), .modal = false});
  presentOverlay(*bar, {.cancel = says("bar"), .confirm = says("bar ok"), .modal = false});  // later, but below
  EXPECT_FALSE(isScreenCovered());
  EXPECT_TRUE(cancelTopOverlay() && confirmTopOverlay());
  EXPECT_EQ(heard, QStringList({"card", "bar ok"}));

  presentOverlay(*sheet, {});
  EXPECT_TRUE(isScreenCovered());
  EXPECT_TRUE(cancelTopOverlay() && confirmTopOverlay());
  EXPECT_EQ(heard.size(), 2);

  sheet->removeFromSuperview();
  withdrawOverlay(*card);
  withdrawOverlay(*bar);
  EXPECT_FALSE(isScreenCovered() || cancelTopOverlay() || confirmTopOverlay());
}

TEST(Overlays, AnAlertOverSheetsIsAnsweredFirstAndOnlyWhenItCanBeRead) {
  Stage stage;
  const auto lower = make<Controller>(), upper = make<Controller>();
  presentOnTop(lower, Presentation::FormSheet, false);
  presentOnTop(upper, Presentation::FormSheet, false);
  for (const auto& [key, expected] : {std::pair{&cancelTopOverlay, 0}, std::pair{&confirmTopOverlay, 1}}) {
    int answer = -1;
    const auto alert = make<QuilloraAlertView>("Sure?");
    alert->button("Cancel", QuilloraAlertView::CancelButton).button("OK");
    alert->completion = [&](QuilloraAlertView&, int index) { answer = index; };
    alert->show();
    key();
    stage.wait(0.5);
    EXPECT_TRUE(alert->isShown());
    key();
    stage.wait(0.5);
    EXPECT_EQ(answer, expected);
  }
  cancelTopOverlay();
  EXPECT_TRUE(lower->presenting() && !upper->presenting());
  cancelTopOverlay();
  EXPECT_FALSE(isScreenCovered());
}

}  // namespace
