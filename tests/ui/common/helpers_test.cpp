#include <gtest/gtest.h>

#include "services/language_manager.h"
#include "services/settings.h"
#include "tests/support/loopback_server.h"
#include "tests/support/stage.h"
#include "ui/common/geometry.h"
#include "ui/common/helpers/colors.h"
#include "ui/common/helpers/controllers.h"
#include "ui/common/helpers/draggable.h"
#include "ui/common/helpers/images.h"
#include "ui/common/helpers/orientation_manager.h"
#include "ui/common/helpers/placeholder_text.h"
#include "ui/common/helpers/texts.h"
#include "ui/common/helpers/utilities.h"
#include "ui/common/helpers/view_extensions.h"
#include "ui/common/helpers/view_styles.h"

namespace {

TEST(Colors, EachSpellingHasItsReader) {
  const std::pair<QColor, const char*> cases[] = {
      {svgColorFromHex("#FF000080"), "#FF000080"},   {colorFromHex("#80FF0000"), "#FF000080"},
      {colorFromRgb(0, 255, 300, 0.5), "#00FFFF80"}, {colorFromHex("#F00"), "#FF0000"},
      {colorFromHex("GG00ff"), "#0000FF"},           {colorFromHex("#FF00"), "#00000000"},
      {colorWithHexString("#FFF"), "#000FFF"},       {adjusted(colorFromHsb(0, 80, 100), 480, 50, 0), "#00FF00"},
      {suggestedTextColor(Qt::gray), "#FFFFFF"}};
  for (const auto& [color, text] : cases) EXPECT_EQ(hexString(color).toStdString(), text);
  EXPECT_FALSE(svgColorFromHex("none").isValid());
  EXPECT_FALSE(colorWithHexString("#12x").isValid());
}

TEST(Images, ShrinkAndAreMasked) {
  const Image wide = imageOfColor(Qt::red, {40, 30}, 2);
  EXPECT_EQ(fittedSize(wide, 39), QSizeF(39, 29));
  EXPECT_EQ(downscaled(wide, 40).pixels.cacheKey(), wide.pixels.cacheKey());
  EXPECT_EQ(downscaled(wide, 20).pixels.size(), QSize(40, 30));
  EXPECT_EQ(resizedToMatch(wide, imageOfColor(Qt::red, {10, 50}, 1)).pixels.size(), QSize(10, 50));
  Image turned = wide;
  turned.orientation = 1;
  EXPECT_EQ(fixOrientation(turned).pixels.size(), QSize(60, 80));
  EXPECT_EQ(fixOrientation(turned).size(), turned.size());
  const Image left = drawImage({40, 30}, 1, [](QPainter& p) { p.fillRect(0, 0, 20, 30, Qt::white); });
  const QImage masked = blendedWithMask(wide, left).pixels;
  EXPECT_EQ(masked.pixelColor(10, 10), Qt::red);
  EXPECT_EQ(masked.pixelColor(70, 10).alpha(), 0);
  EXPECT_EQ(colorWithPatternImage(left, {}).textureImage().pixelColor(5, 5), Qt::black);
}

TEST(TextHelpers, KeepToTheirForms) {
  Stage stage;
  for (const char* text : {"", "1 2", " 1", "12a", "1\n", "9223372036854775808"}) EXPECT_FALSE(intValue(text)) << text;
  EXPECT_EQ(intValue("+12"), 12);
  EXPECT_EQ(localized("%@ and %@, %1$@", {"%@", "b"}), "%@ and b, %@");
  EXPECT_EQ(wordRange("a  b\nc", 1, 2), "b c");
  EXPECT_FALSE(wordRange("a b c", 1, 3));
  EXPECT_TRUE(randomString(50, RandomType::OnlyUppercasedLetters).contains(QRegularExpression("^[A-Z]{50}$")));
  const QString cut = stringByTruncatingToWidth("Harbour sketches", 60, systemFont(15), true);
  EXPECT_TRUE(cut.startsWith("Harb") && cut.endsWith("...") && cut.size() < 13) << cut.toStdString();
  EXPECT_EQ(stringByTruncatingToWidth("Ha", 60, systemFont(15), true), "Ha");
}

TEST(TextHelpers, ShowNumbersAndDatesToTheUser) {
  Stage stage;
  const auto shown = [] {
    return QStringList{decimalText(12345.678, 2), sizeInKB(QByteArray(1500, 'x')), sizeInMB(QByteArray(1500, 'x')),
                       dateString(QDateTime({2024, 8, 5}, {12, 0}), "d MMMM")};
  };
  stage.app().device.languages = {"de-DE"};
  LanguageManager::setupCurrentLanguage();
  EXPECT_EQ(shown(), QStringList({"12345,68", "1,5 KB", "0,0 MB", "5 August"}));
  LanguageManager::saveLanguageByIndex(2);
  EXPECT_EQ(shown(), QStringList({"12345,68", "1,5 KB", "0,0 MB", "5 août"}));
  LanguageManager::saveLanguageByIndex(1);
  EXPECT_EQ(shown(), QStringList({"12345.68", "1.5 KB", "0.0 MB", "5 August"}));
}

TEST(Utilities, LoadTheFontsThatShipAndMeasure) {
  Stage stage;
  EXPECT_FALSE(KWUtilities::fontURLs().isEmpty());
  EXPECT_EQ(KWUtilities::loadFonts(), KWUtilities::fontURLs());
  KWUtilities::registerFont("missing.ttf");
  EXPECT_EQ(roundedSystemFont(17, 600).weight(), 600);
  const KWUtilities::Block twoSeconds = [](auto finish) { loop().after(2, nullptr, nullptr, finish); };
  double seconds = 0;
  KWUtilities::measure(twoSeconds, [&](double s) { seconds = s; });
  testing::internal::CaptureStdout();
  KWUtilities::measure("Filling", twoSeconds);
  KWUtilities::printFonts();
  stage.step(3);
  const std::string printed = testing::internal::GetCapturedStdout();
  EXPECT_NEAR(seconds, 2, 0.1);
  EXPECT_NE(printed.find("Filling - time: 2.0"), std::string::npos);
  EXPECT_NE(printed.find("family: Cabin\nfont: Cabin "), std::string::npos);
}

TEST(TextHelpers, FillerTextComesOnlyFromAServiceThatIsSet) {
  Stage stage;
  LoopbackServer server;
  server.on("/api/3/short/prude/plaintext", {.body = "Lorem ipsum\ndolor"});
  QStringList answers;
  const auto ask = [&] {
    loremWords(2, [&](std::optional<QString> text) { answers << text.value_or("none"); });
    stage.settle();
  };
  ask();
  ASSERT_FALSE(settings().set("placeholder/address", server.address().toString()));
  ask();
  EXPECT_EQ(answers, QStringList({"none", "Lorem ipsum"}));
}

TEST(Dragging, KeepsToHandleAndCage) {
  const struct {
    const char* name;
    int snapping;
    bool draggable;
    double grip, way, least, most;
  } cases[] = {{"free", 0, true, 50, 60, 95, 110},
               {"switched off", 0, false, 50, 60, 50, 50},
               {"off the handle", 0, true, 95, 60, 50, 50},
               {"caged", 0, true, 50, 400, 170, 199},
               {"snapped", 30, true, 50, 145, 200, 200}};
  for (const auto& c : cases) {
    Stage stage;
    auto view = make<View>(QRectF(50, 100, 100, 100));
    stage.root().addSubview(view);
    enableDragging(*view);
    setHandle(*view, {0, 0, 90, 100});
    setCagingArea(*view, {0, 0, 300, 300});
    setCagingArea(*view, {60, 0, 900, 300});  // doesn't hold the view
    setSnappingDistance(*view, c.snapping);
    setDraggable(*view, c.draggable);
    stage.drag({{50 + c.grip, 150}, {50 + c.grip + c.way, 150}}, 1);
    EXPECT_GE(view->frame().x(), c.least - 1e-6) << c.name;
    EXPECT_LE(view->frame().x(), c.most + 1e-6) << c.name;
    EXPECT_NEAR(view->frame().y(), 100, 1e-6) << c.name;
  }
}

TEST(ViewHelpers, DressInOneCall) {
  const struct {
    const char* name;
    std::function<void(View&)> dress;
    double radius;
    bool clips, hasShadow;
  } cases[] = {{"round", [](View& v) { roundCorners(v, 9); }, 9, true, false},
               {"some round", [](View& v) { roundCorners(v, TopLeftCorner, 9); }, 9, false, false},
               {"circular", makeCircular, 20, true, false},
               {"circular with a shadow", makeCircularWithShadow, 20, false, true},
               {"light shadow", [](View& v) { roundCornersWithLightShadow(v, 9); }, 9, false, true}};
  for (const auto& c : cases) {
    Stage stage;
    const auto view = make<View>(QRectF(0, 0, 100, 40));
    c.dress(*view);
    EXPECT_EQ(view->cornerRadius(), c.radius) << c.name;
    EXPECT_EQ(view->clipsToBounds(), c.clips) << c.name;
    EXPECT_EQ(shadowOpacity(*view) > 0, c.hasShadow) << c.name;
  }
  Stage stage;
  const auto button = make<Button>();
  button->setTitle("Help");
  underlineTitle(*button);
  EXPECT_TRUE(button->titleForState(Control::Normal).runs[0].underline);
  setCornerMasked(*button, TopRightCorner, false);
  EXPECT_FALSE(isCornerMasked(*button, TopRightCorner));
  EXPECT_TRUE(isCornerMasked(*button, TopLeftCorner));
  setShadow(*button, Qt::black, {}, 1, 4);
  setShadowOpacity(*button, 50);
  EXPECT_NEAR(shadowOpacity(*button), 50, 0.1);
}

TEST(ViewHelpers, PlaceAndFollow) {
  Stage stage;
  const auto card = make<View>(QRectF(0, 0, 200, 100)), dot = make<View>(), half = make<View>();
  QList<QSizeF> sizes;
  const auto reader = readSize(card, true, [&](QSizeF size) { sizes.append(size); });
  stage.root().addSubview(reader);
  for (const Ref<View>& view : {dot, half}) card->addSubview(view);
  centerInSuperview(*dot);
  setSize(*dot, 20, 10);
  withMultiplier(*rule(*half, Edge::Width, card.get(), Edge::Width), 0.5);
  stage.root().layoutIfNeeded();
  EXPECT_EQ(dot->frame(), QRectF(90, 45, 20, 10));
  EXPECT_EQ(half->width(), 100);
  reader->setFrame({0, 0, 300, 100});
  stage.root().layoutIfNeeded();
  EXPECT_EQ(half->width(), 150);
  EXPECT_EQ(sizes, (QList<QSizeF>{{200, 100}, {300, 100}}));
  EXPECT_TRUE(readSize(make<View>(), false, {})->subviews().isEmpty());

  int taps = 0;
  addTapGesture(*dot, card.get(), [&] { ++taps; });
  stage.tap(*dot);
  EXPECT_EQ(taps, 1);
}

TEST(ViewHelpers, FindByClassInTheOrderOfTheTree) {
  Stage stage;
  const auto outer = make<Control>(), inner = make<Control>(), last = make<Control>();
  const auto middle = make<View>();
  middle->addSubview(inner);
  for (const Ref<View>& view : QList<Ref<View>>{middle, last}) outer->addSubview(view);
  EXPECT_EQ(viewWithKindOfClass<Control>(*outer), outer.get());
  EXPECT_EQ(viewsWithKindOfClass<Control>(*outer), QList<Control*>({outer.get(), inner.get(), last.get()}));
  EXPECT_EQ(firstSubviewBeingKindOfClass<Control>(*outer), last.get()) << "only the direct ones";
  EXPECT_FALSE(viewWithKindOfClass<Label>(*outer));
}

TEST(ViewHelpers, DecorationsAreFoundAgain) {
  Stage stage;
  auto view = make<View>(QRectF(0, 0, 100, 100));
  stage.root().addSubview(view);
  view->addSubview(make<View>());
  addGradient(*view, {Qt::red, Qt::blue}, false);
  EXPECT_GT(stage.photo().pixelColor(50, 97).blue(), 240);
  for (const bool replacing : {false, true})
    addGradient(*view, {Qt::red, Qt::blue}, GradientLocation::LeftToRight, replacing);
  for (int i = 0; i < 2; ++i) addDashedBorder(*view, {4, 4}, Qt::green, 5, 2);
  removeDashedBorder(*view);
  EXPECT_EQ(view->subviews().size(), 2);
  EXPECT_GT(stage.photo().pixelColor(2, 90).red(), 240);
  EXPECT_GT(stage.photo().pixelColor(97, 10).blue(), 240);
}

TEST(ViewHelpers, MovementsComeBack) {
  Stage stage;
  auto list = make<ScrollView>(QRectF(0, 0, 100, 100));
  stage.root().addSubview(list);
  list->setContentSize({100, 300});
  showScrollHint(*list, ScrollType::Vertical, 1, 2);
  animatePress(*list);
  animatePress(*list);
  stage.step(2);
  EXPECT_EQ(list->contentOffset(), QPointF(0, 200));
  EXPECT_TRUE(list->transform().isIdentity());
  stage.step(2);
  EXPECT_EQ(list->contentOffset(), QPointF());
}

struct WelcomeCard : LoadableViewController {};

TEST(Controllers, LoadTheInterfaceOfTheirClassAndAreFoundOnTop) {
  Stage stage;
  addInterface("WelcomeCard", [](Object*) { return QList<Ref<View>>{make<Label>()}; });
  const auto root = make<Controller>();
  const auto card = make<WelcomeCard>();
  stage.window().setRootViewController(root);
  root->present(card, Presentation::FullScreen, false);
  EXPECT_TRUE(dynamic_cast<Label*>(&card->view()));
  const auto part = make<Controller>();
  const auto half = make<View>(QRectF(10, 10, 100, 50));
  embed(*root, part, *half);
  EXPECT_EQ(root->children(), QList<Ref<Controller>>{part});
  EXPECT_EQ(part->view().frame(), QRectF(0, 0, 100, 50));
  EXPECT_EQ(part->view().superview(), half.get());
  EXPECT_EQ(topViewController(rootViewController()), card.get());
  app().setInBackground(true);
  EXPECT_FALSE(topViewController(rootViewController()));
}

TEST(OrientationManager, TellsOnlyOfChangesThatTheInterfaceFollows) {
  using enum DeviceOrientation;
  Stage stage({.idiom = Idiom::Phone});
  int told = 0;
  app().notices.observe(kOrientationDidChange, &stage.root(), "", [&](const Notice&) { ++told; });
  auto& manager = QuilloraOrientationManager::sharedManager();
  for (auto held : {LandscapeLeft, LandscapeLeft, FaceUp, PortraitUpsideDown}) manager.orientationDidChange(held);
  EXPECT_EQ(told, 1);
  EXPECT_EQ(manager.currentOrientation(), LandscapeLeft);
  EXPECT_EQ(manager.previousOrientation(), Portrait);
}

}  // namespace
