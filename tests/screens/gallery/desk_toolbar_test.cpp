#include "screens/gallery/desk_toolbar.h"

#include <gtest/gtest.h>

#include "document/cloud/cloud_drive.h"
#include "kit/overlay.h"
#include "services/settings.h"
#include "tests/support/stage.h"

namespace {

using Bar = QuilloraDeskToolbarController;

struct Gallery : Object, QuilloraMultiSelectingDelegate {
  bool allows = true, succeeds = true;
  QStringList heard;

  bool multiSelectingShouldActivateActionType(Bar&, int) override { return allows; }
  void multiSelectingExecuteActionType(Bar& bar, int action, std::function<void(bool)> done) override {
    heard << QString("%1 %2").arg(action).arg(bar.selectedItems().join('+'));
    if (done) done(succeeds);
  }
  void multiSelectingDidActivate(Bar&, bool active) override { heard << (active ? "on" : "off"); }
  void multiSelectingDidCancelAction(Bar&) override { heard << "back"; }
  void deskToolbarDidActivateCloud(Bar&) override { heard << "cloud"; }
};

struct DeskToolbar : testing::Test {
  Stage stage;
  Ref<Gallery> gallery = make<Gallery>();
  Ref<Bar> bar = make<Bar>();

  DeskToolbar() {
    bar->delegate = gallery;
    bar->twoStepsActionEnabled = true;
    stage.root().addSubview(bar->viewRef());
    bar->showActionTypesAnimated(Bar::Delete | Bar::Move | Bar::Hide, false);
    gallery->heard.clear();
  }
  std::string tap(const Ref<DrawingPimmButton>& button) {  // what the gallery hears of it
    stage.tap(button->convertPointToView(button->bounds().center(), nullptr));
    stage.step(0.5);
    return std::exchange(gallery->heard, {}).join(", ").toStdString();
  }
};

}  // namespace

TEST_F(DeskToolbar, AnActionOfTwoStepsStaysUntilItHasWorked) {
  EXPECT_EQ(tap(bar->moveFolderButton), "on");
  EXPECT_EQ(tap(bar->actionButton), "") << "nothing is ticked";
  bar->setSelectedItems({"a", "b"});
  gallery->succeeds = false;
  EXPECT_EQ(tap(bar->actionButton), "2 a+b");
  EXPECT_TRUE(bar->selectionActive());

  bar->setUserInteractionEnabled(false);
  EXPECT_EQ(tap(bar->backButton), "back");
  EXPECT_TRUE(confirmTopOverlay() && cancelTopOverlay());
  EXPECT_EQ(std::exchange(gallery->heard, {}), QStringList{"back"}) << "the keys don't reach the action that waits";
  bar->setUserInteractionEnabled(true);

  gallery->succeeds = true;
  EXPECT_EQ(tap(bar->actionButton), "2 a+b, off");
  EXPECT_EQ(tap(bar->trashButton), "on");
  EXPECT_TRUE(bar->selectedItems().isEmpty());
  EXPECT_EQ(tap(bar->cancelButton), "off");
}

TEST_F(DeskToolbar, OnlyWhatIsShownAndAllowedStarts) {
  bar->twoStepsActionEnabled = false;
  EXPECT_EQ(tap(bar->trashButton), "");
  EXPECT_EQ(tap(bar->hideButton), "32 ") << "it has one step";
  gallery->allows = false;
  EXPECT_EQ(tap(bar->hideButton), "");
  gallery->allows = true;
  bar->showActionTypesAnimated(0, true);
  EXPECT_EQ(tap(bar->hideButton), "");
}

TEST_F(DeskToolbar, ButtonsFollowAPercentageThereAndBack) {
  bar->showActionTypesAnimated(Bar::Delete, false);
  for (double share : {0.0, 0.75, 0.25, 1.0}) {
    bar->showActionTypesWithPercentage(Bar::Delete | Bar::Move, share);
    EXPECT_DOUBLE_EQ(bar->trashButton->alpha(), 1) << "it doesn't blink";
    EXPECT_DOUBLE_EQ(bar->trashButton->center().x(), 512 - 31 * share);
    EXPECT_DOUBLE_EQ(bar->moveFolderButton->alpha(), share);
  }
  bar->showActionTypesWithPercentage(Bar::Hide, 0.25);
  EXPECT_DOUBLE_EQ(bar->moveFolderButton->alpha(), 0.75);
  EXPECT_DOUBLE_EQ(bar->hideButton->alpha(), 0.25);
}

TEST_F(DeskToolbar, TellsWhenTheCloudWasSwitchedOn) {
  ASSERT_FALSE(settings().set(kCloudFolderSetting, app().files.scratch()).has_value());
  for (bool used : {true, false}) {
    cloudDrive().setUsed(used);
    app().notices.post({kUseCloudNotification});
    EXPECT_EQ(std::exchange(gallery->heard, {}), used ? QStringList{"cloud"} : QStringList());
  }
}
