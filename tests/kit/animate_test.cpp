#include "kit/animate.h"

#include <gtest/gtest.h>

#include "tests/support/stage.h"

namespace {

struct AnimateTest : testing::Test {
  Stage stage;
  Ref<View> view = make<View>(QRectF(100, 100, 40, 40));
  AnimateTest() {
    view->setBackgroundColor(Qt::black);
    stage.root().addSubview(view);
  }
  // Left edge and top edge of what the screen shows, not of what the values say.
  QPoint seen() {
    const QImage photo = stage.photo();
    for (int y = 0; y < photo.height(); ++y)
      for (int x = 0; x < photo.width(); ++x)
        if (qGray(photo.pixel(x, y)) < 60) return {x, y};
    return {-1, -1};
  }
};

TEST_F(AnimateTest, ValuesChangeAtOnceAndThePictureFollows) {
  animate({.seconds = 1, .curve = Curve::Linear}, [&] { view->setFrame({300, 100, 40, 40}); });
  EXPECT_EQ(view->frame().x(), 300);
  EXPECT_EQ(seen().x(), 100);
  stage.step(0.5);
  EXPECT_NEAR(seen().x(), 200, 1);
  view->setFrame({300, 100, 40, 40});  // layout says the same again
  EXPECT_NEAR(seen().x(), 200, 1);
  stage.step(0.6);
  EXPECT_EQ(seen().x(), 300);

  animate({.seconds = 1}, [&] { view->setCenter({500, 120}); });
  stage.step(0.3);
  view->setCenter({50, 120});  // a plain set stops it
  EXPECT_EQ(seen().x(), 30);
}

TEST_F(AnimateTest, KeyFramesAreCallsWithDelays) {
  const struct { double x, delay; } frames[] = {{200, 0}, {150, 0.2}, {180, 0.4}, {170, 0.6}};
  for (auto& frame : frames)
    animate({.seconds = 0.2, .delay = frame.delay, .curve = Curve::Linear}, [&] { view->setCenter({frame.x, 120}); });
  for (double expected : {120., 160., 200., 175., 150., 165., 180., 175., 170., 170.}) {
    EXPECT_NEAR(seen().x(), expected - 20, 1);
    stage.step(0.1);
  }
}

TEST_F(AnimateTest, NewOneTakesOverFromWhatIsSeen) {
  animate({.seconds = 1, .curve = Curve::Linear}, [&] { view->setCenter({220, 120}); });
  stage.step(0.5);
  animate({.seconds = 1, .curve = Curve::Linear}, [&] { view->setCenter({120, 120}); });
  EXPECT_NEAR(seen().x(), 150, 1);
  stage.step(0.5);
  EXPECT_NEAR(seen().x(), 125, 1);
}

TEST_F(AnimateTest, CompletionComesExactlyOnceWhateverHappens) {
  int calls = 0;
  auto done = [&] { ++calls; };
  const std::pair<const char*, std::function<void()>> cases[] = {
      {"nothing changes",
       [&] {
         animate(
             {.seconds = 0.2}, [] {}, done);
       }},
      {"no time",
       [&] {
         animate(
             {.seconds = 0}, [&] { view->setAlpha(0.5); }, done);
       }},
      {"replaced",
       [&] {
         animate(
             {.seconds = 0.2}, [&] { view->setAlpha(0); }, done);
         view->setAlpha(1);
       }},
      {"switched off",
       [&] {
         NoAnimation off;
         animate(
             {.seconds = 0.2}, [&] { view->setAlpha(0.3); }, done);
       }},
      {"dissolving",
       [&] {
         crossDissolve(
             *view, 0.2, [&] { view->setBackgroundColor(Qt::red); }, done);
       }},
      {"view gone",
       [&] {
         animate(
             {.seconds = 0.2}, [&] { view->setAlpha(0); }, done);
         view->removeFromSuperview();
         view.reset();
       }},
  };
  for (auto& [name, start] : cases) {
    SCOPED_TRACE(name);
    calls = 0;
    start();
    EXPECT_EQ(calls, 0) << "never inside the call";
    stage.photo();
    stage.step(0.3);
    EXPECT_EQ(calls, 1);
    stage.photo();
    stage.step(1);
    EXPECT_EQ(calls, 1);
  }
}

TEST_F(AnimateTest, ScrubShowsAPartAndLeavesTheValuesAlone) {
  auto start = [&] { return Scrub(1, [&] { view->setTransform(QTransform::fromTranslate(100, 0)); }); };
  {
    Scrub scrub = start();
    EXPECT_TRUE(view->transform().isIdentity());
    scrub.setPercent(0.5);
    EXPECT_EQ(seen().x(), 150);
    EXPECT_TRUE(view->transform().isIdentity());
    int done = 0;
    scrub.commit([&] { ++done; });
    EXPECT_EQ(view->transform().dx(), 100);
    EXPECT_EQ(seen().x(), 150);
    stage.step(0.6);
    EXPECT_EQ(seen().x(), 200);
    EXPECT_EQ(done, 1);
  }
  view->setTransform({});
  {
    Scrub scrub = start();
    scrub.setPercent(0.5);
    scrub.revert();
    EXPECT_EQ(seen().x(), 150);
    stage.step(0.6);
    EXPECT_EQ(seen().x(), 100);
    EXPECT_TRUE(view->transform().isIdentity());
  }
  {
    Scrub scrub = start();
    scrub.setPercent(1);
  }
  EXPECT_EQ(seen().x(), 100) << "forgotten: as if nothing had been";
}

}  // namespace
