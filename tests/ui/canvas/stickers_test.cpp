#include <gtest/gtest.h>

#include "tests/support/stage.h"
#include "ui/canvas/import/picture.h"
#include "ui/canvas/stickers/sticker.h"

namespace {

TEST(CleanWhite, LeavesLinesAndDropsPaper) {
  const struct {
    QRgb pixel;
    bool model;
    QRgb cleaned;  // premultiplied
  } cases[] = {{qRgb(255, 255, 255), false, 0},
               {qRgb(230, 230, 230), false, qRgba(47, 47, 47, 52)},
               {qRgb(200, 255, 255), false, qRgb(200, 255, 255)},
               {qRgba(0, 0, 0, 254), false, 0},
               {qRgb(128, 128, 128), true, qRgb(217, 217, 217)},
               {qRgb(255, 255, 255), true, 0}};
  for (const auto& c : cases) {
    QImage image(1, 1, QImage::Format_ARGB32_Premultiplied);
    image.setPixel(0, 0, c.pixel);
    EXPECT_EQ(cleanWhiteOnImage(image, c.model).pixel(0, 0), c.cleaned) << std::hex << c.pixel;
  }
}

struct Stickers : testing::Test {
  struct Owner : Object, DrawingPimmStickerDelegate {
    QImage drawing;
    int removed = 0;
    void stickerWillRemove(DrawingPimmSticker& sticker) override {
      ++removed;
      if (sticker.isGlued()) drawing = sticker.imageByApplyingOnImage(drawing);
    }
  };
  Stage stage;
  Ref<Owner> owner = make<Owner>();

  // 200 × 100, red in its left half and clear in the other.
  Ref<DrawingPimmSticker> add(DrawingPimmSticker::Kind kind = DrawingPimmSticker::Plain) {
    QImage pixels(200, 100, QImage::Format_ARGB32_Premultiplied);
    pixels.fill(Qt::transparent);
    QPainter(&pixels).fillRect(0, 0, 100, 100, Qt::red);
    auto sticker = make<DrawingPimmSticker>(Image(pixels), kind);
    sticker->setCenter({500, 400});
    sticker->delegate = owner;
    stage.root().addSubview(sticker);
    return sticker;
  }
};

TEST_F(Stickers, TwoFingersScaleWithinLimitsAndTurnOnlyOnPurpose) {
  const struct {
    double spread, degrees;
    QSizeF size;
    double turned;
  } cases[] = {{2, 9, {400, 200}, 0}, {0.25, 0, {128, 64}, 0}, {8, -30, {1024, 512}, -30}};
  for (const auto& c : cases) {
    auto sticker = add();
    const QPointF first(450, 430), arm(40, 0);
    stage.window().touch(1, Phase::Began, first);
    stage.window().touch(2, Phase::Began, first + arm);
    for (Phase phase : {Phase::Moved, Phase::Ended})
      stage.window().touch(2, phase, first + QTransform().rotate(c.degrees).map(arm * c.spread));
    stage.window().touch(1, Phase::Ended, first);
    EXPECT_NEAR(sticker->width(), c.size.width(), 0.01);
    EXPECT_NEAR(sticker->height(), c.size.height(), 0.01);
    EXPECT_NEAR(sticker->transform().m12(), std::sin(c.turned * M_PI / 180), 0.001);
    DrawingPimmSticker::eraseAllSticker(stage.root());
  }
}

TEST_F(Stickers, AreTakenByTheirPaintAndGluedWhereTheyLie) {
  auto sticker = add();
  EXPECT_FALSE(stage.find("sticker.glue"));
  DrawingPimmSticker::changeTypeOfSticker(stage.root(), true);
  stage.wait(1.5);
  EXPECT_FALSE(stage.find("sticker.delete")) << "the buttons leave by themselves";
  stage.drag({{550, 430}, {750, 430}});
  EXPECT_EQ(sticker->center(), QPointF(500, 400));
  stage.drag({{450, 430}, {650, 430}});
  EXPECT_TRUE(sticker->pixelsByApplyingOnPixels("too short").isEmpty());
  EXPECT_EQ(DrawingPimmSticker::finalImage(stage.root()).pixelColor(650, 400), QColor(Qt::red));
  stage.tap("sticker.glue");
  EXPECT_EQ(owner->removed, 1);
  EXPECT_FALSE(sticker->superview());
  EXPECT_EQ(owner->drawing.pixelColor(650, 400), QColor(Qt::red));
  EXPECT_EQ(owner->drawing.pixelColor(750, 400).alpha(), 0);
}

TEST_F(Stickers, FollowTheCanvasExceptUnderAFinger) {
  auto resting = add(), held = add();
  resting->setCenter({200, 600});
  stage.down({450, 400});
  ASSERT_EQ(DrawingPimmSticker::currentSticker(), held.get());
  DrawingPimmSticker::setBaseTransform(stage.root(), QTransform().rotate(90));
  DrawingPimmSticker::deselectAllSticker(stage.root());
  EXPECT_EQ(resting->transform(), QTransform().rotate(90));
  EXPECT_TRUE(held->transform().isIdentity());
  EXPECT_EQ(DrawingPimmSticker::lastSticker(), held.get());
  stage.up();
  for (const double scale : {2.0, 1.0}) {
    DrawingPimmSticker::applyViewScale(stage.root(), {scale, scale});
    EXPECT_EQ(resting->center(), QPointF(200, 600) * scale);
    EXPECT_EQ(resting->bounds().size(), QSizeF(200, 100) * scale);
  }
  DrawingPimmSticker::deselectAllSticker(stage.root());
  EXPECT_FALSE(DrawingPimmSticker::lastSticker());
}

TEST_F(Stickers, AreMadeFromTheirParameters) {
  const auto generate = [](const DrawingPimmStickerParameters& parameters) {
    return DrawingPimmSticker::generateStickerOfClass(DrawingPimmSticker::Plain, parameters, Qt::red);
  };
  const DrawingPimmStickerParameters bubble{"bubble.jpg"};
  EXPECT_EQ(generate(DrawingPimmStickerParameters::symmetricParametersFrom(bubble))
                ->image()
                .pixels.convertedTo(QImage::Format_RGB32),
            generate(bubble)->image().pixels.mirrored(true, false).convertedTo(QImage::Format_RGB32));
  EXPECT_FALSE(generate({"walk%02d.png"}));
}

}  // namespace
