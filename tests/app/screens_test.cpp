// Every screen that can be photographed comes up on both devices and shows something, and each of its bare icons has a
// tooltip. A finger finds its buttons; on the phone, a tall one with safe areas, all controls are clear of the edges.
// On a tablet's screen it follows the window: made upright, a wide one looks as if the screen had been opened there.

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

// A touch finds 40 x 40 points of each button. It goes through the window: a view round the button may be smaller.
void expectReach(View& root, View& view) {
  if (view.hidden() || view.alpha() < 0.01) return;
  const auto finds = [&](QPointF point) {
    View* hit = root.hitTest(point);
    while (hit && hit != &view) hit = hit->superview();
    return hit != nullptr;
  };
  const QPointF middle = view.convertPointToView(view.bounds().center(), nullptr);
  const auto reach = [&](QPointF way) {  // in both directions, in points
    int found = 0;
    for (const int side : {1, -1})
      for (int i = 0; i < 40 && finds(middle + side * (i + 0.5) * way); ++i) ++found;
    return found;
  };
  const bool isWhole = root.bounds().contains(view.convertRectToView(view.bounds(), nullptr));
  if (dynamic_cast<Button*>(&view) && isWhole && finds(middle)) {
    EXPECT_GE(std::min(reach({1, 0}), reach({0, 1})), 40)
        << "\"" << qPrintable(view.name()) << "\" at " << middle.x() << ", " << middle.y();
  }
  for (const auto& child : view.subviews()) expectReach(root, *child);
}

// At an eighth of its size half a point doesn't count.
int differingPlaces(const QImage& a, const QImage& b) {
  constexpr int kClearly = 16;
  const auto glance = [](const QImage& photo) {
    return photo.scaled(photo.size() / 8, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  };
  const QImage first = glance(a), second = glance(b);
  int places = 0;
  for (int y = 0; y < first.height(); ++y)
    for (int x = 0; x < first.width(); ++x) {
      const QColor p = first.pixelColor(x, y), q = second.pixelColor(x, y);
      places += std::max({std::abs(p.red() - q.red()), std::abs(p.green() - q.green()),
                          std::abs(p.blue() - q.blue())}) > kClearly;
    }
  return places;
}

struct OpenScreen : Stage {
  OpenScreen(const ScreenOnDevice& screen, QSizeF window) : Stage({.idiom = std::get<Idiom>(screen), .tall = true}) {
    logicalScreen().takeShapeOf(window);
    if (!showScreen(QString::fromStdString(std::get<std::string>(screen)), *this))
      throw std::runtime_error("no screen");
    wait(1);
  }
};

void expectSameLook(const QString& screen, const QImage& followed, const QImage& opened) {
  constexpr int kSpinner = 30;  // places that it takes
  const int places = differingPlaces(followed, opened);
  if (places <= kSpinner) return;
  followed.save(screen + "_followed.png");
  opened.save(screen + "_opened.png");
  ADD_FAILURE() << places << " places: see " << qPrintable(screen) << "_followed.png and _opened.png";
}

TEST_P(EveryScreen, ComesUpNamesItsControlsAndFollowsTheWindow) {
  constexpr QSizeF kWide(1920, 1080), kUpright(960, 1080);
  const QString screen = QString::fromStdString(std::get<std::string>(GetParam()));
  const bool phone = std::get<Idiom>(GetParam()) == Idiom::Phone;
  if (phone && (screen == "tutorials" || screen == "more-apps")) GTEST_SKIP() << "a phone has no information folders";
  QImage followed;
  {
    OpenScreen stage(GetParam(), kWide);
    EXPECT_EQ(isBlank(stage.photo()), screen == "empty");
    expectTooltips(stage.root());
    // No user of a phone gets these; in "other-apps" each small price lies on a picture that does the same.
    const QStringList exempt{"badges", "debug-panel", "elements", "hints", "preset-sync", "promotion", "other-apps"};
    if (phone && !exempt.contains(screen)) expectFit(stage.root());
    if (phone) return;
    // Not shown to users, but for the tab of the tool in hand, which is as high as it looks.
    const QStringList small{"badges", "elements", "moderation", "other-apps", "tools"};
    if (!small.contains(screen)) expectReach(stage.root(), stage.root());
    logicalScreen().takeShapeOf(kUpright);
    stage.wait(1);
    followed = stage.photo();
  }
  const QStringList leavesByItself{"badge", "posted"}, showsAnyPicture{"interstitial", "start-promotion"},
      onlyTestsHaveIt{"elements", "form-controls", "help-text", "hints", "preset-sync", "rollers"};
  if (!(leavesByItself + showsAnyPicture + onlyTestsHaveIt).contains(screen))
    expectSameLook(screen, followed, OpenScreen(GetParam(), kUpright).photo());
}

// As W3C's guidelines for web pages reckon it.
double contrast(const QColor& a, const QColor& b) {
  const auto light = [](const QColor& color) {
    const auto linear = [](double part) {
      return part <= 0.03928 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF()) + 0.05;
  };
  return std::max(light(a), light(b)) / std::min(light(a), light(b));
}

QColor groundOf(const QImage& photo, const View& view) {  // the colour of most of its pixels
  const QRect place = view.convertRectToView(view.bounds(), nullptr).toAlignedRect() & photo.rect();
  std::map<QRgb, int> pixels;
  for (int y = place.top(); y <= place.bottom(); ++y)
    for (int x = place.left(); x <= place.right(); ++x) ++pixels[photo.pixel(x, y)];
  return std::ranges::max_element(pixels, {}, [](const auto& pixel) { return pixel.second; })->first;
}

TEST(Accents, CanBeReadOnWhatTheyStandOn) {
  struct Case {
    const char *screen, *way, *title;
  };
  for (const auto& [screen, way, title] :
       {Case{"help-screen", "", "Gestures and keys"}, Case{"folders", "tap=folder.settings wait=1", "OK"},
        Case{"camera", "", "Take"}, Case{"canvas-size", "", "inch"}, Case{"gallery", "tap=gallery.delete", "Delete"},
        Case{"preferences", "drag=450,700,450,100 wait=1 drag=450,700,450,100 wait=1 tap=Language", "Default"}}) {
    SCOPED_TRACE(title);
    Stage stage;
    ASSERT_TRUE(showScreen(screen, stage));
    stage.wait(1);
    for (const QString& word : QString(way).split(' ', Qt::SkipEmptyParts)) ASSERT_TRUE(play(stage, word));
    const auto* label = dynamic_cast<Label*>(stage.find(title));
    ASSERT_TRUE(label);
    EXPECT_GE(contrast(label->look().color, groundOf(stage.photo(), *label)), 4.5);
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
