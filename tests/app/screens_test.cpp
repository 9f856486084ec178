// Every screen that can be photographed comes up on both devices and shows something, and each of its bare icons has a
// tooltip. On the phone, a tall one with safe areas, its controls are within a finger's reach. On a tablet's screen it
// also comes up in a wide window, leaves no part of it bare, and follows when the window becomes upright.

#include "tests/support/screens.h"

#include <gtest/gtest.h>

#include "services/logical_screen.h"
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

// Views that lie over the whole screen.
void collectCovers(View& view, QRectF screen, QList<Weak<View>>& covers) {
  if (view.hidden() || view.alpha() == 0) return;
  if (view.convertRectToView(view.bounds(), nullptr) == screen) covers.append(&view);
  for (const auto& child : view.subviews()) collectCovers(*child, screen, covers);
}

TEST_P(EveryScreen, FillsAWideWindowAndFollowsIt) {
  const auto& [screen, idiom] = GetParam();
  if (idiom == Idiom::Phone) GTEST_SKIP() << "a phone has one shape";
  // Laid out once, for the window in which they open. What is taken off this list stays off.
  static const QStringList kOpenOnly =
      QString(
          "activities badge cloud-question coloring-book community community-cover community-drawing "
          "community-empty community-in-gallery community-member community-promotion community-report envelope "
          "folders gallery help-deck help-screen inspired interstitial loading moderation more-apps promotion "
          "promotion-deck rating-deck share share-folder sharing-dialog start-promotion tutorials")
          .split(' ');
  Stage stage;
  logicalScreen().takeShapeOf({1920, 1080});
  ASSERT_TRUE(showScreen(QString::fromStdString(screen), stage));
  stage.wait(1);
  EXPECT_EQ(isBlank(stage.photo()), screen == "empty");
  if (kOpenOnly.contains(screen.c_str())) return;
  QList<Weak<View>> covers;
  collectCovers(stage.root(), stage.root().bounds(), covers);
  logicalScreen().takeShapeOf({960, 1080});
  stage.wait(1);
  for (const Weak<View>& view : covers) {
    if (!view || !view->window()) continue;
    const View& cover = *view;
    EXPECT_EQ(cover.convertRectToView(cover.bounds(), nullptr), stage.root().bounds())
        << typeid(cover).name() << " covered the screen";
  }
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
