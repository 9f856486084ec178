#include "kit/window/surface.h"

#include <GLES2/gl2.h>
#include <gtest/gtest.h>

#include <thread>

#include "tests/support/stage.h"

namespace {

struct Canvas : Surface {
  using Surface::keepPicture;
  using Surface::showOnly;
  using Surface::Surface;
  int frames = 0;
  bool hasPicture = true;
  std::function<void()> inFrame;
  void render() override {
    ++frames;
    if (inFrame) std::exchange(inFrame, {})();
  }
  bool draw(const Target& target) override {  // a bar at the lower left that grows
    if (!hasPicture) return false;
    glEnable(GL_SCISSOR_TEST);
    for (const auto& [part, blue] :
         {std::pair(target.part, 0.f), {QRect(0, 190, 10 * frames, 10) & target.part, 1.f}}) {
      glScissor(part.x(), target.size.height() - part.y() - part.height(), part.width(), part.height());
      glClearColor(1 - blue, 0, blue, 0);  // alpha is nobody's business
      glClear(GL_COLOR_BUFFER_BIT);
    }
    glDisable(GL_SCISSOR_TEST);
    return true;
  }
  void touchesBegan(const Touches&, const TouchEvent&) override {
    const int before = frames;
    display();
    EXPECT_EQ(frames, before + 1) << "the frame is there when display() returns";
  }
};

struct SurfaceTest : testing::Test {
  Stage stage{{.scale = 2}};
  Ref<Canvas> canvas = make<Canvas>(QRectF(100, 100, 200, 100));
  SurfaceTest() { stage.root().addSubview(canvas); }
};

TEST_F(SurfaceTest, ShowsTheLastFrameUntilThereIsAnother) {
  EXPECT_EQ(canvas->drawableWidth(), 400);
  stage.tap({150, 150});
  const QImage pixels = canvas->pixels();
  EXPECT_EQ(pixels.size(), QSize(400, 200));
  EXPECT_EQ(pixels.pixelColor(5, 195), QColor(Qt::blue));
  EXPECT_EQ(pixels.pixelColor(5, 5), QColor(Qt::red)) << "first row on top";
  const QImage photo = stage.photo();
  EXPECT_EQ(photo.pixelColor(205, 395), QColor(Qt::blue));
  EXPECT_EQ(photo.pixelColor(205, 205), QColor(Qt::red));

  canvas->keepPicture();
  canvas->hasPicture = false;
  canvas->display();
  EXPECT_EQ(stage.photo(), photo);
  canvas->hasPicture = true;
  canvas->display();
  EXPECT_EQ(canvas->pixels().pixelColor(25, 195), QColor(Qt::blue));
}

TEST_F(SurfaceTest, ManyWishesAreOneFrame) {
  stage.photo();
  const int before = canvas->frames;
  for (int i = 0; i < 5; ++i) canvas->setNeedsDisplay();
  std::thread([&] { canvas->setNeedsDisplay(); }).join();
  EXPECT_EQ(canvas->frames, before);
  stage.step(0.1);  // nobody paints the window
  EXPECT_EQ(canvas->frames, before + 1);

  canvas->setNeedsDisplay();
  stage.photo();  // a picture brings the frame with it
  EXPECT_EQ(canvas->frames, before + 2);
  stage.step(0.1);
  EXPECT_EQ(canvas->frames, before + 2);

  canvas->inFrame = [&] { canvas->display(); };  // inside a frame it is only marked
  canvas->display();
  EXPECT_EQ(canvas->frames, before + 3);
  stage.step(0.1);
  EXPECT_EQ(canvas->frames, before + 4);
}

TEST_F(SurfaceTest, WindowPaintsOnlyWhatTheFrameChanged) {
  stage.window().changes({1024, 768});
  for (const int x : {40, 300}) {  // pixels; the second frame doesn't show the place of the first again
    canvas->inFrame = [&] { canvas->showOnly({x, 20, 60, 80}); };
    canvas->setNeedsDisplay();
    const QList<QRect> changes = stage.window().changes({1024, 768});
    ASSERT_EQ(changes.size(), 1);
    EXPECT_TRUE(changes[0].contains(QRect(100 + x / 2, 110, 30, 40)));
    EXPECT_LE(changes[0].width(), 36);
    EXPECT_LE(changes[0].height(), 46);
  }
}

}  // namespace
