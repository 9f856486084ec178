#include <gtest/gtest.h>

#include "tests/support/stage.h"
#include "ui/tools/paper/custom_paper_size.h"

namespace {

TEST(CanvasSize, KeepsToWhatACanvasCanBe) {
  const struct {
    QSize from;
    CanvasSize::Field field;
    double value;
    QSize to;
    const char* refused;
  } cases[] = {
      {{1000, 1000}, CanvasSize::UnitWidth, 33.33, {7999, 1000}, ""},
      {{1000, 1000}, CanvasSize::UnitWidth, 33.34, {1000, 1000}, "side"},
      {{8000, 1000}, CanvasSize::PixelHeight, 2097, {8000, 2097}, ""},
      {{8000, 1000}, CanvasSize::PixelHeight, 2098, {8000, 1000}, "area"},
      {{2400, 1200}, CanvasSize::Density, 300, {3000, 1500}, ""},
      {{2400, 1200}, CanvasSize::Density, 1e300, {2400, 1200}, "sidearea"},
      {{2400, 1200}, CanvasSize::Density, 0, {2400, 1200}, "small"},
      {{2400, 1200}, CanvasSize::PixelWidth, -5, {2400, 1200}, "small"},
      {{2400, 1200}, CanvasSize::UnitHeight, NAN, {2400, 1200}, "small"},
  };
  for (const auto& c : cases) {
    CanvasSize size(c.from, CanvasSize::Inch, 240);
    const auto refusal = size.set(c.field, c.value);
    const std::string said = std::string(refusal.tooSmall ? "small" : "") + (refusal.sideTooLong ? "side" : "") +
                             (refusal.areaTooLarge ? "area" : "");
    EXPECT_EQ(said, c.refused) << c.value;
    EXPECT_EQ(size.pixelSize(), c.to) << c.value;
  }
}

TEST(CanvasSize, TheCardStaysOverARefusalAndRemembersOnlyWhatIsAccepted) {
  Stage stage;
  stage.window().setRootViewController(make<Controller>());
  auto card = make<QuilloraCustomPaperSizeViewController>();
  const auto field = [&](const char* name) { return static_cast<TextField*>(stage.find(name)); };
  const auto press = [&](const char* name) {
    stage.tap(name);
    stage.wait(0.6);
  };
  const auto open = [&] {
    card->setPixelSize({2400, 1200});
    presentOnTop(card, Presentation::OverFullScreen, false);
    stage.wait(0.1);
  };
  const auto type = [&](const char* name, const char* text) {
    press(name);
    field(name)->setText(text);
  };
  const auto centimetres = [&] { stage.tap(stage.place("size.unit") + QPointF(60, 0)); };

  open();
  centimetres();
  EXPECT_EQ(field("size.unitWidth")->text(), "25.40");
  press("Cancel");
  open();
  EXPECT_EQ(field("size.unitWidth")->text(), "10.00");
  centimetres();
  type("size.pixelWidth", "9000");
  press("OK");
  press("Ok");
  EXPECT_EQ(field("size.pixelWidth")->text(), "2400");
  stage.window().setKeyboardHeight(352);
  const View& lowest = *field("size.density");
  EXPECT_LE(lowest.convertRectToView(lowest.bounds(), nullptr).bottom(), stage.root().height() - 352);
  type("size.density", "120");
  press("OK");
  EXPECT_EQ(card->pixelSize(), QSize(1200, 600));
  open();
  EXPECT_EQ(field("size.unitWidth")->text(), "50.80");
}

}  // namespace
