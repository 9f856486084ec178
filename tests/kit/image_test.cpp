#include "kit/paint/image.h"

#include <gtest/gtest.h>

#include "kit/paint/text.h"
#include "tests/support/stage.h"

namespace {

QImage plain(QColor color, QSize size = {1, 1}) {
  QImage image(size, QImage::Format_ARGB32);
  image.fill(color);
  return image;
}

int difference(QColor a, QColor b) {
  return std::max({std::abs(a.red() - b.red()), std::abs(a.green() - b.green()), std::abs(a.blue() - b.blue()),
                   std::abs(a.alpha() - b.alpha())});
}

}  // namespace

TEST(Blend, ModesMixAsPaintersKnowThem) {
  const QColor backdrop(204, 102, 51), source(102, 153, 230);
  struct Case {
    BlendMode mode;
    QColor mixed;
  };
  for (auto [mode, mixed] : {Case{BlendMode::Normal, {102, 153, 230}},
                             {BlendMode::Multiply, {82, 61, 46}},
                             {BlendMode::Screen, {224, 194, 235}},
                             {BlendMode::Lighten, {204, 153, 230}},
                             {BlendMode::Darken, {102, 102, 51}},
                             {BlendMode::ColorBurn, {128, 0, 29}},
                             {BlendMode::LinearBurn, {51, 0, 26}},
                             {BlendMode::ColorDodge, {255, 255, 255}},
                             {BlendMode::LinearDodge, {255, 255, 255}},
                             {BlendMode::Overlay, {194, 122, 92}},
                             {BlendMode::SoftLight, {196, 114, 102}},
                             {BlendMode::HardLight, {163, 133, 214}},
                             {BlendMode::VividLight, {191, 128, 255}},
                             {BlendMode::LinearLight, {153, 153, 255}},
                             {BlendMode::PinLight, {204, 102, 205}},
                             {BlendMode::Hardmix, {255, 255, 255}},
                             {BlendMode::Difference, {102, 51, 179}},
                             {BlendMode::Exclusion, {143, 133, 189}}}) {
    QImage below = plain(backdrop);
    blend(below, plain(source), mode);
    EXPECT_LE(difference(below.pixelColor(0, 0), mixed), 2)
        << int(mode) << " " << below.pixelColor(0, 0).name().toStdString();
  }
}

TEST(Blend, HueSaturationColourAndLuminosityKeepWhatTheyPromise) {
  const QColor backdrop(204, 102, 51), source(90, 120, 160);
  auto luminosity = [](QColor c) { return 0.3 * c.red() + 0.59 * c.green() + 0.11 * c.blue(); };
  auto saturation = [](QColor c) {
    return std::max({c.red(), c.green(), c.blue()}) - std::min({c.red(), c.green(), c.blue()});
  };
  auto mixed = [&](BlendMode mode) {
    QImage below = plain(backdrop);
    blend(below, plain(source), mode);
    return below.pixelColor(0, 0);
  };
  for (BlendMode mode : {BlendMode::Hue, BlendMode::Saturation, BlendMode::Color})
    EXPECT_NEAR(luminosity(mixed(mode)), luminosity(backdrop), 1.5);
  EXPECT_NEAR(luminosity(mixed(BlendMode::Luminosity)), luminosity(source), 1.5);
  EXPECT_NEAR(saturation(mixed(BlendMode::Saturation)), saturation(source), 2);
  EXPECT_NEAR(mixed(BlendMode::Color).hsvHueF(), source.hsvHueF(), 0.02);
  EXPECT_NEAR(mixed(BlendMode::Hue).hsvHueF(), source.hsvHueF(), 0.02);
}

TEST(Blend, TransparencyCountsOnce) {
  QImage below = plain(QColor(0, 0, 0, 0));
  blend(below, plain(QColor(200, 100, 50, 128)), BlendMode::Multiply);
  EXPECT_LE(difference(below.pixelColor(0, 0), QColor(200, 100, 50, 128)), 2);  // nothing there to darken
  below = plain(Qt::white);
  blend(below, plain(Qt::black), BlendMode::Multiply, 0.5);
  EXPECT_LE(difference(below.pixelColor(0, 0), QColor(128, 128, 128)), 1);
}

TEST(Masks, CountByAlphaElseByBrightness) {
  EXPECT_EQ(qAlpha(maskOf(plain(QColor(0, 0, 0, 100))).pixel(0, 0)), 100);
  EXPECT_EQ(qAlpha(maskOf(plain(QColor(200, 200, 200))).pixel(0, 0)), 200);
  EXPECT_EQ(qAlpha(maskOf(plain(QColor(6, 6, 6))).pixel(0, 0)), 0);  // a trace of JPEG
  Image mask(plain(Qt::black, {4, 4}));
  mask.pixels.setPixelColor(0, 0, Qt::white);
  Image drawn = drawImage({4, 4}, 1, [&](QPainter& painter) {
    withMask(painter, mask, {0, 0, 4, 4}, [](QPainter& inner) { inner.fillRect(0, 0, 4, 4, Qt::red); });
  });
  EXPECT_EQ(drawn.pixels.pixelColor(0, 0), QColor(Qt::red));
  EXPECT_EQ(drawn.pixels.pixelColor(2, 2).alpha(), 0);
}

TEST(Pictures, AreFoundByName) {
  Stage stage({.scale = 2});
  Image icon = imageNamed("bt.undo");
  EXPECT_TRUE(icon.isTemplate);
  EXPECT_EQ(icon.size(), QSizeF(24, 24));
  EXPECT_EQ(icon.pixels.size(), QSize(48, 48));
  EXPECT_FALSE(imageNamed("Bell_40.ON").isNull());                          // an alias, in the accent
  EXPECT_FALSE(imageNamed("tips.universel/tip.01.off").isNull());           // with its folder
  EXPECT_EQ(imageNamed("bt.undo", {48, 48}).pixels.size(), QSize(96, 96));  // sharp when larger
  EXPECT_TRUE(imageNamed("no such picture").isNull());
  Image red = imageNamedInColor("tool.pencil", Qt::red), blue = imageNamedInColor("tool.pencil", Qt::blue);
  EXPECT_NE(red.pixels, blue.pixels);
}

TEST(Text, EndsWithAnEllipsisOrShrinks) {
  Stage stage;
  const StyledText text("A long name that doesn't fit on its line");
  TextLook look;
  const QSizeF whole = measure(text, look);
  EXPECT_EQ(whole.height(), 20);
  EXPECT_LE(measure(text, look, {100, 100}).width(), 101);
  look.lines = 0;
  EXPECT_EQ(measure(text, look, {whole.width() * 0.6, 1000}).height(), 40);
  look.lines = 1;
  look.minimumScale = 0.5;
  EXPECT_LT(measure(text, look, {whole.width() * 0.7, 100}).width(), whole.width() * 0.7 + 1);
  EXPECT_EQ(measure("First\nSecond", TextLook{.lines = 0}).height(), 40);
  EXPECT_EQ(measure(StyledText(), look).height(), 0);
}
