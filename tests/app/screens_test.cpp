// Every screen that can be photographed comes up on both devices and shows something, and each of its bare icons has a
// tooltip. On the phone, a tall one with safe areas, its controls are within a finger's reach.

#include "tests/support/screens.h"

#include <gtest/gtest.h>

#include "tests/app/phone_fit.h"

namespace {

using ScreenOnDevice = std::tuple<std::string, Idiom>;
struct EveryScreen : testing::TestWithParam<ScreenOnDevice> {};

bool isBlank(const QImage& picture) {
  QImage blank = picture;
  blank.fill(picture.pixel(0, 0));
  return picture == blank;
}

void expectTooltips(View& view) {
  constexpr double kLargestIcon = 26;  // larger pictures show a brush, a colour or a pattern, and speak for themselves
  if (view.hidden()) return;
  if (auto* button = dynamic_cast<Button*>(&view); button && button->titleForState(Control::Normal).plain().isEmpty()) {
    const QSizeF icon = button->imageForState(Control::Normal).size();
    const QString name = button->name();
    const QPointF place = button->convertPointToView(button->bounds().center(), nullptr);
    if (!icon.isEmpty() && icon.width() <= kLargestIcon && icon.height() <= kLargestIcon) {
      EXPECT_TRUE(!name.isEmpty() && (name.front().isUpper() || tr(name) != name))
          << "no tooltip for \"" << qPrintable(name) << "\" at " << place.x() << ", " << place.y();
    }
  }
  for (const auto& child : view.subviews()) expectTooltips(*child);
}

TEST_P(EveryScreen, ComesUpAndNamesItsControls) {
  const auto& [screen, idiom] = GetParam();
  if ((screen == "tutorials" || screen == "more-apps") && idiom == Idiom::Phone)
    GTEST_SKIP() << "a phone has no information folders";
  Stage stage({.idiom = idiom, .tall = true});
  ASSERT_TRUE(showScreen(QString::fromStdString(screen), stage));
  stage.wait(1);
  EXPECT_EQ(isBlank(stage.photo()), screen == "empty");
  expectTooltips(stage.root());
  // No user of a phone gets these; in "other-apps" each small price lies on a picture that does the same.
  const QStringList exempt{"badges", "debug-panel", "elements", "hints", "preset-sync", "promotion", "other-apps"};
  if (idiom == Idiom::Phone && !exempt.contains(screen.c_str())) expectFit(stage.root());
}

std::vector<std::string> screens() {
  std::vector<std::string> names;
  for (const QString& name : screenNames()) names.push_back(name.toStdString());
  return names;
}

std::string caseName(const testing::TestParamInfo<ScreenOnDevice>& info) {
  auto [screen, idiom] = info.param;
  std::ranges::replace(screen, '-', '_');
  return screen + (idiom == Idiom::Phone ? "_on_phone" : "_on_tablet");
}

INSTANTIATE_TEST_SUITE_P(, EveryScreen,
                         testing::Combine(testing::ValuesIn(screens()), testing::Values(Idiom::Tablet, Idiom::Phone)),
                         caseName);

}  // namespace
