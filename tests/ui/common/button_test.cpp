#include "ui/common/button.h"

#include <gtest/gtest.h>

#include "services/info_settings.h"
#include "tests/support/stage.h"

namespace {

struct Clicks : Sounds {
  int count = 0;
  void play(const QString&, const QString&, double) override { ++count; }
};

struct ButtonTest : testing::Test {
  Stage stage;
  Ref<View> behind = make<View>(QRectF(0, 0, 200, 200));
  Ref<DrawingPimmButton> button = make<DrawingPimmButton>(QRectF(50, 50, 50, 50));
  Clicks* clicks = new Clicks;
  int pressed = 0;
  void SetUp() override {
    stage.app().sounds.reset(clicks);
    stage.root().addSubview(behind);
    stage.root().addSubview(button);
    button->on(Control::UpInside, button.get(), "press", [this] { ++pressed; });
  }
};

Image grey(int level) {
  QImage image(4, 4, QImage::Format_ARGB32_Premultiplied);
  image.fill(QColor(level, level, level));
  image.setPixelColor(0, 0, Qt::transparent);
  return image;
}

}  // namespace

TEST_F(ButtonTest, ClicksWhenPressedInside) {
  stage.tap(*button);
  EXPECT_EQ(pressed, 1);
  EXPECT_EQ(clicks->count, 1);
  stage.drag({{75, 75}, {75, 600}});
  EXPECT_EQ(pressed, 1);
  EXPECT_EQ(clicks->count, 1) << "left the button";
  QuilloraInfoSettings::shared().playAudio = false;
  stage.tap(*button);
  EXPECT_EQ(pressed, 2);
  EXPECT_EQ(clicks->count, 1);
}

TEST_F(ButtonTest, DisabledKeepsItsTouches) {
  button->setEnabled(false);
  EXPECT_EQ(stage.root().hitTest({75, 75}), button.get()) << "not what lies behind";
  stage.tap(*button);
  EXPECT_EQ(pressed, 0);
}

TEST_F(ButtonTest, SwitchedOffWhileTouchedItDoesNothing) {
  stage.window().touch(1, Phase::Began, {75, 75});
  button->setUserInteractionEnabled(false);
  stage.window().touch(1, Phase::Ended, {75, 75});
  EXPECT_EQ(pressed, 0);
  EXPECT_EQ(clicks->count, 0);
  button->setUserInteractionEnabled(true);
  stage.tap(*button);
  EXPECT_EQ(pressed, 1);

  Image icon = grey(0);
  icon.isTemplate = true;
  button->setImage(icon);
  button->setEnabled(false);
  const QImage off = button->snapshotImage(1).pixels;
  button->setEnabled(true);
  stage.window().touch(1, Phase::Began, {75, 75});
  button->setEnabled(false);
  stage.window().touch(1, Phase::Moved, {85, 75});
  EXPECT_EQ(button->snapshotImage(1).pixels, off) << "it doesn't look pressed";
  stage.window().touch(1, Phase::Ended, {75, 75});
  button->setEnabled(true);
  EXPECT_EQ(pressed, 1);
  EXPECT_FALSE(button->highlighted());
}

TEST_F(ButtonTest, ActionMayRemoveTheButton) {
  button->on(Control::UpInside, button.get(), "remove", [this] {
    button->removeFromSuperview();
    button.reset();
  });
  stage.tap(*button);
  EXPECT_EQ(pressed, 1);
}

TEST_F(ButtonTest, TintsStartFromTheGivenPictures) {
  button->setImage(grey(0));
  button->setTint(Qt::red);
  button->useForegroundTint(true, Control::Normal);
  for (QColor tint : {QColor(Qt::red), QColor(Qt::blue)}) {
    button->setTint(tint, Control::Normal);
    button->setup();
    const QImage shown = button->imageForState(Control::Normal).pixels;
    EXPECT_EQ(shown.pixelColor(2, 2), tint);
    EXPECT_EQ(shown.pixelColor(0, 0).alpha(), 0);
    EXPECT_EQ(button->imageForState(Control::Highlighted).pixels.pixelColor(2, 2), QColor(Qt::black));
  }
  button->setImage(grey(255));
  button->setType(DrawingPimmButton::Shaded);
  button->setup();
  EXPECT_EQ(button->imageForState(Control::Normal).pixels.pixelColor(2, 2), QColor(Qt::white)) << "light stays light";
}

TEST_F(ButtonTest, TintsOneStateOfOnePicture) {
  button->setImage(grey(0));
  button->setBackgroundImage(grey(0));
  button->setTint(Qt::red);
  button->setTint(Qt::blue, Control::Highlighted);
  button->setTint(Qt::green, Control::Selected);  // has none of its own
  button->useBackgroundTint(true, Control::Highlighted);
  button->setup();
  const auto shown = [](const Image& image) { return image.pixels.pixelColor(2, 2); };
  EXPECT_EQ(shown(button->backgroundImageForState(Control::Highlighted)), QColor(Qt::blue));
  EXPECT_EQ(shown(button->backgroundImageForState(Control::Normal)), QColor(Qt::black));
  EXPECT_EQ(shown(button->imageForState(Control::Highlighted)), QColor(Qt::black));
  EXPECT_EQ(button->tint(), QColor(Qt::red));
  EXPECT_FALSE(button->tintForState(Control::Selected).isValid());
  EXPECT_TRUE(button->isBackgroundTintForState(Control::Highlighted));
  EXPECT_FALSE(button->isBackgroundTintForState(Control::Normal));
  EXPECT_FALSE(button->isForegroundTintForState(Control::Highlighted));
}

TEST_F(ButtonTest, TheCircleGoesWithZenModeAndWithItsPreference) {
  const struct {
    const char* name;
    bool adds, isZen, isPreferred, isSeen;
  } cases[] = {{"plain", false, false, true, false},
               {"circle", true, false, true, true},
               {"zen", true, true, true, false},
               {"not wished", true, false, false, false}};
  behind->setBackgroundColor(Qt::black);
  for (const auto& c : cases) {
    button->setAddCircle(c.adds);
    c.isZen ? DrawingPimmButton::enableZenMode() : DrawingPimmButton::disableZenMode();
    QuilloraInfoSettings::shared().buttonBackground = c.isPreferred;
    DrawingPimmButton::update();
    stage.step(0.1);
    EXPECT_EQ(stage.photo().pixelColor(55, 75).red() > 100, c.isSeen) << c.name;
    EXPECT_EQ(stage.photo().pixelColor(51, 51), QColor(Qt::black)) << c.name;
  }
}

TEST_F(ButtonTest, RadioGroupKeepsOneHighlighted) {
  struct Listener : Object, DrawingPimmRadioButtonsDelegate {
    int changes = 0;
    void radioButtonsValueChanged(DrawingPimmRadioButtons&) override { ++changes; }
  };
  auto listener = make<Listener>();
  auto other = make<DrawingPimmButton>(QRectF(120, 50, 50, 50));
  stage.root().addSubview(other);
  auto group = make<DrawingPimmRadioButtons>(QList<Ref<Button>>{button, other}, listener.get());
  stage.tap(*button);
  EXPECT_EQ(group->selected(), button.get());
  EXPECT_TRUE(button->highlighted()) << "also after the finger has lifted";
  stage.tap(*other);
  EXPECT_EQ(group->selected(), other.get());
  EXPECT_FALSE(button->highlighted());
  EXPECT_TRUE(button->userInteractionEnabled());
  EXPECT_EQ(listener->changes, 2);
  auto stranger = make<DrawingPimmButton>();
  group->setSelected(stranger.get());
  EXPECT_EQ(group->selected(), other.get());
  EXPECT_EQ(listener->changes, 2);
}
