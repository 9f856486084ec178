#include <gtest/gtest.h>

#include <QKeyEvent>

#include "kit/controls/alert.h"
#include "kit/controls/fields.h"
#include "kit/controls/widgets.h"
#include "kit/overlay.h"
#include "tests/support/stage.h"

namespace {

class ControlsTest : public testing::Test {
 protected:
  Stage stage;
  QStringList heard;

  template <class T, class... Arguments>
  Ref<T> add(Arguments&&... arguments) {
    auto view = make<T>(std::forward<Arguments>(arguments)...);
    stage.root().addSubview(view);
    return view;
  }
  void note(Control& control, Object* owner) {
    for (auto [event, name] : {std::pair{Control::Down, "down"},
                               {Control::DragInside, "inside"},
                               {Control::DragOutside, "outside"},
                               {Control::UpInside, "up inside"},
                               {Control::UpOutside, "up outside"},
                               {Control::Cancel, "cancel"}})
      control.on(event, owner, name, [this, name = name] {
        if (heard.isEmpty() || heard.last() != name) heard += name;
      });
  }
  void type(const QString& text, int key = 0) {
    QKeyEvent press(QEvent::KeyPress, key, Qt::NoModifier, text);
    if (stage.window().textInput()) stage.window().textInput()->textEvent(press);
  }
};

}  // namespace

TEST_F(ControlsTest, AnActionMayRemoveItsOwnButton) {
  auto button = add<Button>(QRectF(100, 100, 50, 50));
  Weak<Button> known(button);
  auto owner = make<Object>();
  button->on(Control::UpInside, owner.get(), "remove", [&](Control& sender) {
    sender.removeFromSuperview();
    button.reset();
    heard += "removed";
  });
  button->on(Control::UpInside, owner.get(), "after", [&] { heard += "after"; });
  stage.tap({125, 125});
  EXPECT_EQ(heard, QStringList({"removed", "after"}));
  EXPECT_FALSE(known);
}

TEST_F(ControlsTest, InsideReachesSeventyPointsBeyondTheFrame) {
  auto button = add<Button>(QRectF(100, 100, 50, 50));
  auto owner = make<Object>();
  note(*button, owner.get());
  stage.drag({{125, 125}, {125, 215}});
  EXPECT_EQ(heard, QStringList({"down", "inside", "up inside"}));
  heard.clear();
  stage.drag({{125, 125}, {125, 225}});
  EXPECT_EQ(heard, QStringList({"down", "inside", "outside", "up outside"}));
  EXPECT_FALSE(button->highlighted());
}

TEST_F(ControlsTest, ADisabledButtonLetsTouchesThrough) {
  auto owner = make<Object>();
  auto behind = add<Button>(QRectF(100, 100, 50, 50)), button = add<Button>(QRectF(100, 100, 50, 50));
  note(*behind, owner.get());
  button->setEnabled(false);
  stage.tap({125, 125});
  EXPECT_EQ(heard, QStringList({"down", "up inside"}));
  heard.clear();
  behind->on(Control::Down, owner.get(), "off", [&] { behind->setEnabled(false); });  // under the finger
  stage.drag({{125, 125}, {125, 145}});
  EXPECT_EQ(heard, QStringList({"down", "cancel"}));
}

TEST_F(ControlsTest, ActionsCanBeNamedAndTakenBack) {
  struct Shop : Object {
    int bought = 0;
    void buy() { ++bought; }
    void look(Control&) { bought += 10; }
  };
  auto shop = make<Shop>();
  auto button = add<Button>();
  button->on(Control::UpInside, shop.get(), "buy", &Shop::buy);
  button->on(Control::Down, shop.get(), "look", &Shop::look);
  EXPECT_EQ(button->actionsForTarget(shop.get()), QStringList({"buy", "look"}));
  EXPECT_EQ(button->actionsForTarget(shop.get(), Control::Down), QStringList({"look"}));
  button->sendActions(Control::UpInside | Control::Down);
  EXPECT_EQ(shop->bought, 11);
  button->off(shop.get(), "look");
  button->sendActions(Control::UpInside | Control::Down);
  EXPECT_EQ(shop->bought, 12);
  shop.reset();
  EXPECT_TRUE(button->allTargets().isEmpty());
  button->sendActions(Control::UpInside);
}

TEST_F(ControlsTest, AnAlertAnswersOnceAfterItHasLeft) {
  auto alert = make<QuilloraAlertView>("Clear this layer?", "Undo brings it back.");
  alert->button("Cancel", QuilloraAlertView::CancelButton).button("Clear", QuilloraAlertView::Destructive, [&] {
    heard += "clear";
  });
  alert->completion = [&](QuilloraAlertView&, int index) {
    heard += QString::number(index) + (stage.root().subviews().isEmpty() ? " gone" : " still there");
  };
  Weak<QuilloraAlertView> known(alert);
  alert->show();
  alert.reset();  // lives while it is shown
  const QPointF clear(592, 442);
  stage.tap(clear);  // it isn't readable yet
  stage.step(0.3);
  EXPECT_TRUE(known);
  stage.tap(clear);
  stage.tap(clear);
  EXPECT_TRUE(heard.isEmpty());
  stage.step(1);
  EXPECT_EQ(heard, QStringList({"clear", "1 gone"}));
  EXPECT_FALSE(known);
}

TEST_F(ControlsTest, AnAlertWithoutButtonsEndsByItself) {
  auto alert = make<QuilloraAlertView>("Processing…");
  alert->completion = [&](QuilloraAlertView&, int index) { heard += QString::number(index); };
  alert->show();
  alert->dismiss();  // still fading in
  alert->dismiss();
  stage.step(1);
  EXPECT_EQ(heard, QStringList("-1"));
  EXPECT_TRUE(stage.root().subviews().isEmpty());
}

TEST_F(ControlsTest, ReturnNeverCancels) {
  using Alert = QuilloraAlertView;
  const struct {
    QList<std::pair<const char*, Alert::Kind>> buttons;
    QString byReturn, byEscape;
  } cases[] = {{{{"Cancel", Alert::CancelButton}}, "", "0"},  // while something is being done
               {{{"OK", Alert::Normal}}, "0", "0"},
               {{{"Cancel", Alert::CancelButton}, {"Delete", Alert::Destructive}}, "1", "0"}};
  for (const auto& c : cases)
    for (const bool isReturn : {true, false}) {
      heard.clear();
      const auto alert = make<Alert>("Importing");
      for (const auto& [title, kind] : c.buttons) alert->button(title, kind);
      alert->completion = [&](Alert&, int index) { heard += QString::number(index); };
      alert->show();
      stage.step(0.5);
      isReturn ? confirmTopOverlay() : cancelTopOverlay();
      stage.step(0.5);
      EXPECT_EQ(heard.join(','), isReturn ? c.byReturn : c.byEscape) << c.buttons.size() << c.buttons[0].first;
      alert->completion = {};
      alert->dismiss();
      stage.step(0.5);
    }
}

TEST_F(ControlsTest, ALongMessageLeavesTheAlertsButtonsOnTheScreen) {
  auto alert = make<QuilloraAlertView>("Error", QString("A file couldn't be opened.\n").repeated(80));
  alert->button("OK").show();
  stage.step(1);
  stage.tap("OK");
  EXPECT_FALSE(alert->isShown());
}

TEST_F(ControlsTest, AnAlertAsksForAText) {
  auto alert = make<QuilloraAlertView>("Name of the folder");
  alert->field("Folder", false, "Garden").button("OK").show();
  stage.step(0.3);
  type("s");
  type("\r", Qt::Key_Return);
  EXPECT_FALSE(alert->isShown());
  type("x");
  stage.step(1);
  EXPECT_EQ(alert->fieldText(), "s") << "typing replaces what was proposed";
  EXPECT_EQ(stage.window().textInput(), nullptr);
}

TEST_F(ControlsTest, TabGoesFromFieldToFieldOfTheFormOnTop) {
  add<TextField>(QRectF(100, 100, 200, 36));  // of the screen behind
  auto alert = make<QuilloraAlertView>("Sign in");
  alert->field("Account name").field("Password", true).button("OK").show();
  stage.step(0.5);
  const std::pair<int, const char*> keys[] = {
      {0, "a"}, {Qt::Key_Tab, "\t"},     {0, "b"}, {Qt::Key_Tab, "\t"}, {Qt::Key_End, ""},
      {0, "c"}, {Qt::Key_Backtab, "\t"}, {0, "d"}};
  for (const auto& [key, text] : keys) type(text, key);
  EXPECT_EQ(alert->fieldText(0), "ac");
  EXPECT_EQ(alert->fieldText(1), "d") << "what was there is selected";
}

TEST_F(ControlsTest, ADelegateCanRefuseACharacter) {
  struct Digits : Object, TextFieldDelegate {
    QStringList changes;
    bool textFieldShouldChangeCharactersInRange(TextField&, int start, int length, const QString& text) override {
      changes += QString("%1 %2 %3").arg(start).arg(length).arg(text);
      return std::all_of(text.begin(), text.end(), [](QChar c) { return c.isDigit(); });
    }
  };
  auto digits = make<Digits>();
  auto field = add<TextField>(QRectF(100, 100, 200, 36));
  field->delegate = digits.get();
  field->setText("12a");
  field->on(Control::EditingChanged, digits.get(), "changed", [&] { heard += field->text(); });
  stage.tap(*field);
  ASSERT_TRUE(field->isEditing());
  type("", Qt::Key_End);
  type("", Qt::Key_Backspace);
  type("x");
  type("3");
  EXPECT_EQ(field->text(), "123");
  EXPECT_EQ(heard, QStringList({"12", "123"}));
  EXPECT_EQ(digits->changes, QStringList({"2 1 ", "2 0 x", "2 0 3"}));
  type("\r", Qt::Key_Return);
  EXPECT_FALSE(field->isEditing());
}

TEST_F(ControlsTest, ASliderFollowsTheFinger) {
  auto slider = add<Slider>(QRectF(100, 100, 222, 40));  // 200 points of way
  slider->setRange(0, 10);
  slider->setValue(5);
  auto owner = make<Object>();
  slider->on(Control::ValueChanged, owner.get(), "changed", [&] { heard += "changed"; });
  stage.drag({{217, 120}, {237, 120}});  // took hold beside the middle of the thumb
  EXPECT_NEAR(slider->value(), 6, 1e-6);
  EXPECT_FALSE(heard.isEmpty());
  stage.drag({{231, 120}, {900, 120}});
  EXPECT_EQ(slider->value(), 10);
}

TEST_F(ControlsTest, ASwitchTellsItsNewValue) {
  auto toggle = add<Switch>(QPointF(100, 100));
  auto owner = make<Object>();
  toggle->on(Control::ValueChanged, owner.get(), "changed", [&] { heard += toggle->on() ? "on" : "off"; });
  stage.tap(*toggle);
  stage.step(0.3);
  stage.tap(*toggle);
  EXPECT_EQ(heard, QStringList({"on", "off"}));
}

TEST_F(ControlsTest, AStackLeavesOutWhatIsHidden) {
  auto stack = add<StackView>(StackView::Horizontal, 10, QRectF(0, 0, 300, 40));
  for (double width : {20, 30, 40}) stack->addSubview(make<View>(QRectF(0, 0, width, 20)));
  stack->layoutIfNeeded();
  EXPECT_EQ(stack->subviews()[2]->frame(), QRectF(70, 10, 40, 20));
  stack->subviews()[1]->setHidden(true);
  stack->setNeedsLayout();
  stack->layoutIfNeeded();
  EXPECT_EQ(stack->subviews()[2]->frame(), QRectF(30, 10, 40, 20));
  EXPECT_EQ(stack->sizeThatFits({1000, 1000}), QSizeF(70, 20));
}
