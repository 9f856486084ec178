// Sheets of the hints and cards, and of the controls that forms are made of.
#include "extras/panels/loading_presenter.h"
#include "extras/panels/vesk_help.h"
#include "kit/controls/navigation_bar.h"
#include "kit/controls/text_view.h"
#include "kit/controls/wheel_picker.h"
#include "tests/support/screens.h"
#include "ui/help/popups/choice_popups.h"
#include "ui/help/popups/help_popup.h"
#include "ui/help/popups/overlay_view.h"

namespace {

using Help = QuilloraHelpPopup;

void showHints(Stage& stage) {
  View& root = stage.root();
  root.setBackgroundColor(Qt::white);
  for (int i = 0; i < 12; ++i)
    Help::showArrowBoxHelpForKey("arrows", root,
                                 QPointF(i < 4   ? 130
                                         : i < 8 ? 250
                                                 : 460,
                                         60 + 120 * (i % 4)),
                                 Arrow(i), 0, "Modify arc", false);
  auto target = make<View>(QRectF(100, 600, 40, 40));
  root.addSubview(target);
  Help::showCircleHelpForKey("ring", root, target->center());
  Help::showArrowBoxHelpForKey("action", *target, Arrow::Left, {8, 0}, "Drawing mode", [] {});
  Help::showBoxHelpForKey("box", *target, Arrow::Top, "Rotate");
  Help::showInfoBoxForKey("info", root);

  const QList<Ref<QuilloraHelpPopupOverlayView>> cards{
      make<QuilloraHelpPopupOverlayView>("Copied", "The drawing is on the clipboard", imageNamed("overlay.Copy"),
                                         HelpStyle::Plain),
      make<QuilloraHelpPopupOverlayView>("Long press on canvas to pick a color", "", imageNamed("bt.pipette"),
                                         HelpStyle::Blue, [] {}),
      make<QuilloraHelpPopupOverlayView>("The question, in one line", "", imageNamed("fm.bt.info"), HelpStyle::Plain)};
  cards.last()->addAnswer("Cancel", [] {});
  cards.last()->addAnswer("OK", [] {});
  for (int i = 0; i < cards.size(); ++i) {
    cards[i]->setFrame({QPointF(580, 100 + 90 * i), cards[i]->sizeThatFits({430, 200})});
    root.addSubview(cards[i]);
  }
  const Image cloud = imageNamed("iCloudSync.folderCustomize.ON");
  showSwitchPopup(
      {780, 440, 0, 0}, root, {"Cloud Sync is ON", "All your drawings are saved.", true, cloud, cloud},
      SwitchChoice{"Share Folder is OFF", "Share your drawings between all your devices", false, cloud, cloud});
}

void showFormControls(Stage& stage) {
  auto card = make<View>(QRectF(0, 0, 300, 400));
  card->addSubview(make<NavigationBar>(
      QRectF(0, 0, 300, NavigationBar::kHeight),
      NavigationItem{.title = "Title", .leftButtons = {{"Cancel"}}, .rightButtons = {{"OK", {}, true}}}));
  auto text = make<TextView>(QRectF(16, 68, 268, 120));
  text->setEditable(true);
  text->setText("A few words about this drawing, which go on in a second line.\nAnd a third.");
  card->addSubview(text);
  auto wheel = make<WheelPicker>(QRectF(100, 220, 100, 150), QString("2 3 4 5 6 7 8 9 10").split(' '));
  wheel->selectRow(4);
  card->addSubview(wheel);
  stage.root().setBackgroundColor(Qt::white);
  make<Popover>(card)->presentFromRect(stage.root().bounds(), stage.root(), NoArrow);
  text->becomeFirstResponder();
}

const Screens kScreens([] {
  addScreen("hints", showHints);
  addScreen("form-controls", showFormControls);
  addScreen("help-text", [](Stage& stage) { VeskHelp::showHelpForKey("sample", "Tap to rename", stage.root(), 1); });
  addScreen("loading", [](Stage&) { make<LoadingPresenter>()->show("Processing..."); });
});

}  // namespace
