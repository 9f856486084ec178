#include "tests/support/screens.h"
#include "ui/common/helpers/images.h"
#include "ui/common/widgets/badge_view.h"
#include "ui/common/widgets/dialog.h"

namespace {

void showDialog(Stage& stage, DialogStyle style, bool withPicture) {
  auto dialog = make<QuilloraDialogViewController>("<b>Share this drawing</b>", "Give it a title first.", style);
  dialog->contentOffset = {0, -12};
  if (withPicture) dialog->addImage(imageOfColor(QColor(120, 170, 200), {280, 140}, 1));
  dialog->addTextFieldWithText("", "Title", {}, 1);
  dialog->addSwitchButtonWithImage({}, "Public", 2, true);
  dialog->addSwitchButtonWithImage({}, "With its paper", 3, false);
  dialog->addButtonWithImage(imageNamed("bt.paper"), "Another paper", 4);
  dialog->displayAnimatedAboveView(stage.root());
}

const Screens kScreens([] {
  addScreen("dialog", [](Stage& stage) { showDialog(stage, DialogStyle::Light, false); });
  addScreen("dialog-dark", [](Stage& stage) { showDialog(stage, DialogStyle::DarkNoButtons, true); });
  addScreen("badges", [](Stage& stage) {
    double x = 0;
    for (const auto& badge :
         {QuilloraBadgeView::badgeViewWithText("3"), QuilloraBadgeView::actionBadgeViewWithText("Try it now", {}),
          QuilloraBadgeView::bellBadgeViewWithHandler({})}) {
      badge->setCenter({x += 80, 60});
      stage.root().addSubview(badge);
    }
  });
});

}  // namespace
