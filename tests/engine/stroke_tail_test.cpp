// What a hand sees while it draws: ink that is there at once, stays as it is, and is as thick as it was meant.
#include <gtest/gtest.h>

#include <random>

#include "engine/renderer.h"
#include "tests/engine/compare.h"
#include "tools/src/player.h"

namespace {

constexpr int kWidth = 640, kHeight = 60, kLevel = 30;
using Pixels = std::vector<std::uint8_t>;

enum class Hand { Mouse, Finger, Pen };
constexpr const char* kHands[]{"mouse", "finger", "pen"};

class StrokeTails : public testing::Test {
 protected:
  StrokeTails() { player_.Play("canvas " + std::to_string(kWidth) + " " + std::to_string(kHeight) + " 2"); }

  void Take(const std::string& tool) {
    player_.Play("clear 1\npreset " + tool);
    engine::Renderer().preset.brush().SetStrokeState(engine::StrokeState(2, 7));  // the same grains and jitters
    engine::Renderer().context.random.seed(7);
  }
  void Touch(Hand hand, int phase, double milliseconds, double x) {
    const auto time = std::int64_t(1000 + milliseconds);
    const auto at = float(hand == Hand::Mouse ? std::round(x) : x);
    const float level = kLevel + (hand == Hand::Mouse ? 0 : 0.3f);
    if (hand != Hand::Pen)
      return (phase == 0   ? Engine_OnTouchBegan
              : phase == 1 ? Engine_OnTouchMoved
                           : Engine_OnTouchEnded)(time, at, level);
    if (phase == 0) return Engine_OnStylusTouchBegan(time, 1, at, level, 0.6f, 0.7f, 0.6f, 0.8f);
    (phase == 1 ? Engine_OnStylusTouchMoved : Engine_OnStylusTouchEnded)(time, at, level, 0.6f, 0.7f, 0.6f, 0.8f);
  }
  Pixels Shown() { return player_.Pixels(); }

  // How thick the line is there, by how much it covers.
  static double WidthAt(const Pixels& pixels, double x) {
    double covered = 0;
    for (int y = 0; y < kHeight; ++y) covered += 1 - pixels[4 * (y * kWidth + int(x))] / 255.;
    return covered;
  }

  Player player_;
};

// The filters hold the last 7 to 16 ms of the way back.
TEST_F(StrokeTails, EndAtTheHandAsIfItWereLiftedThere) {
  for (const std::string tool :
       {"pencil.01", "pen.01", "penbrush.01", "ink.01", "ink.05", "penbrush.02.taper", "penbrush.03", "marker.01"})
    for (const Hand hand : {Hand::Mouse, Hand::Finger, Hand::Pen})
      for (const double speed : {0.5, 1.5, 3.}) {  // pixels a millisecond
        const std::string what = tool + ", " + kHands[int(hand)] + ", " + std::to_string(speed);
        Take(tool);
        Touch(hand, 0, 0, 30);
        double milliseconds = 0, x = 30;
        while (x < 500) {
          x += 8 * speed;
          Touch(hand, 1, milliseconds += 8, x);
          const Pixels shown = Shown();
          const bool tapers = engine::Renderer().preset.TailLength() > 0;
          EXPECT_GT(WidthAt(shown, x - (tapers ? 2 : 1)), 0.02) << what << " at " << x;
        }
        const Pixels shown = Shown();
        Touch(hand, 2, milliseconds + 300, x);
        ExpectSamePicture(Shown(), shown, kWidth, what, 3);
      }
}

}  // namespace
