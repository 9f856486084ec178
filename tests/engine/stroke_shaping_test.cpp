// What happens to a stroke's points before they are painted, and to the paint that mixes: no GL.
#include <gtest/gtest.h>

#include <random>
#include <span>

#include "engine/brush/animators.h"
#include "engine/brush/color.h"
#include "engine/brush/color_map.h"
#include "engine/brush/input_filters.h"
#include "engine/brush/paint_mixing.h"
#include "engine/stroke/bristle_angles.h"
#include "engine/stroke/line_smoothing.h"

namespace engine {
namespace {

void ExpectPoints(const std::vector<Vec2>& points, const std::vector<Vec2>& expected) {
  ASSERT_EQ(points.size(), expected.size());
  for (std::size_t i = 0; i < points.size(); ++i) {
    EXPECT_NEAR(points[i].x, expected[i].x, 1e-4) << i;
    EXPECT_NEAR(points[i].y, expected[i].y, 1e-4) << i;
  }
}

PenSample At(std::int64_t milliseconds, float pressure = -1) {
  PenSample input;
  input.time = milliseconds;
  input.hasPressure = pressure >= 0;
  input.pressure = pressure;
  return input;
}

TEST(InputFilters, ChaikinRoundsCornersWhateverTheBatches) {
  const Vec2 corner[] = {{0, 0}, {10, 0}, {10, 10}};
  const std::vector<Vec2> expected{{3.75f, 0},       {6.25f, 0},  {8.125f, 0.625f},
                                   {9.375f, 1.875f}, {10, 3.75f}, {10, 6.25f}};
  Chaikin filter;
  std::vector<Vec2> together, oneByOne;
  filter.Reset(At(0));
  filter.Process(At(0), corner, together);
  ExpectPoints(together, expected);
  filter.Reset(At(0));
  for (const Vec2& point : corner) filter.Process(At(0), {&point, 1}, oneByOne);
  ExpectPoints(oneByOne, expected);
}

TEST(InputFilters, LowPassFollowsByTimeAndSurvivesClocksThatStandStill) {
  PT1 filter;
  filter.timeConstant = 0.01f;
  std::vector<Vec2> out;
  const Vec2 start{5, 5}, far{105, 5};
  filter.Reset(At(1000));
  filter.Process(At(1000), {&start, 1}, out);
  filter.Process(At(1010), {&far, 1}, out);  // one time constant later
  filter.Process(At(1010), {&far, 1}, out);  // the same time again: counts as a millisecond
  filter.Process(At(900), {&far, 1}, out);
  ExpectPoints(
      out,
      {start, {105 - 100 * std::exp(-1.f), 5}, {105 - 100 * std::exp(-1.1f), 5}, {105 - 100 * std::exp(-1.2f), 5}});

  filter.timeConstant = 0.001f;  // too short to smooth
  filter.Process(At(1001), {&start, 1}, out);
  EXPECT_EQ(out.back(), start);
}

// How far each place lies beside where the hand was, in the root of the mean square.
TEST(SmoothedLine, WhatAMouseReportsInWholePixelsBecomesTheLineThatWasMeant) {
  const auto circle = [](float radius) {
    return [=](float way) { return Vec2{std::cos(way / radius), std::sin(way / radius)} * radius; };
  };
  const struct {
    const char* what;
    std::function<Vec2(float)> hand;
    float step;        // from report to report
    double roughness;  // as reported, all have 0.28 or more
  } cases[]{{"slow and nearly level",
             [](float way) {
               return Vec2{way, way * 0.08f};
             },
             1, 0.1},
            {"slow and steep",
             [](float way) {
               return Vec2{way * 0.3f, way};
             },
             1, 0.1},
            {"a slow curve", circle(60), 1, 0.1},
            {"a quick curve", circle(150), 8, 0.22}};
  for (const float pixel : {1.f, 0.25f})  // the same while the paper is enlarged
    for (const auto& [what, hand, step, roughness] : cases) {
      std::vector<Vec2> reported;
      for (float way = 0; way < 300; way += step) {
        const Vec2 at = hand(way);
        reported.push_back(Vec2{std::round(at.x), std::round(at.y)} * pixel);
      }
      const auto places = SmoothedLine::Of(reported, pixel);
      ASSERT_EQ(places.size(), reported.size());
      double squares = 0;
      int count = 0;
      for (std::size_t i = 0; i < places.size(); ++i) {
        ASSERT_LE(Length(places[i] - reported[i]), 1.001f * pixel) << what;
        const float way = float(i) * step;
        if (way < 24 || way > 276) continue;
        const Vec2 off = places[i] * (1 / pixel) - hand(way), along = hand(way + 0.5f) - hand(way - 0.5f);
        squares += std::pow((off.x * along.y - off.y * along.x) / Length(along), 2), ++count;
      }
      EXPECT_LT(std::sqrt(squares / count), roughness) << what;
    }
}

// Small letters have bends no longer than the tremor that is taken out of straight lines. They lie far from the line's
// start and from the sheet's corner, where numbers are coarse.
TEST(SmoothedLine, HandwritingStaysAsHighWhileTremorGoes) {
  constexpr float kTremor = 0.4f, kHeight = 4;
  std::mt19937 random(3);
  std::normal_distribution<float> tremble(0, 0.1f);
  std::vector<Vec2> line;
  for (int i = 0; i < 200'000; ++i) line.push_back({3900, float(i % 2)});
  const std::size_t start = line.size();
  for (int i = 0; i < 500; ++i)  // 25 reports a letter
    line.push_back({3900 + 0.14f * float(i), 2900 + kHeight / 2 * std::sin(float(i) / 25 * 6.2832f)});
  const std::size_t straight = line.size();
  for (int i = 0; i < 300; ++i) line.push_back({3970 + float(i), 2900 + tremble(random)});
  const auto places = SmoothedLine::Of(line, kTremor);
  const auto levels = [&](std::size_t from, std::size_t to) {
    const auto [low, high] = std::ranges::minmax(std::span(places).subspan(from, to - from), {}, &Vec2::y);
    return high.y - low.y;
  };
  EXPECT_NEAR(levels(start + 100, straight - 100), kHeight, 0.05f * kHeight);
  EXPECT_LT(levels(straight + 30, line.size() - 30), 0.2f);  // of some 0.6
}

std::vector<Vec2> WithRoundCorners(const std::vector<Vec2>& reported) {
  Chaikin filter;
  std::vector<Vec2> line{reported.front()};
  filter.Process({}, reported, line);
  return line;
}

// Some hands tremble more than most. No piece of their line may be rough where the rest is calm.
TEST(SmoothedLine, StrongTremorLeavesNoRoughSpots) {
  constexpr int kPiece = 100;  // points, of 25 reports
  for (const float strength : {0.1f, 0.3f, 0.45f}) {
    std::mt19937 random(3);
    std::normal_distribution<float> tremor(0, strength);
    std::vector<Vec2> reported;
    for (int i = 0; i < 500; ++i) reported.push_back({float(i) + tremor(random), tremor(random)});
    const auto places = SmoothedLine::Of(WithRoundCorners(reported), 0.45f);
    float roughest = 0;
    for (std::size_t i = kPiece; i + 2 * kPiece < places.size(); i += kPiece / 4) {
      const auto [low, high] = std::ranges::minmax(std::span(places).subspan(i, kPiece), {}, &Vec2::y);
      roughest = std::max(roughest, high.y - low.y);
    }
    EXPECT_LT(roughest, 2 * strength);  // of some 4
  }
}

// How much of the line around a place counts for it changes on the way.
TEST(SmoothedLine, HasNoSteps) {
  std::mt19937 random(3);
  std::uniform_real_distribution<float> start(0, 1);
  float highest = 0;
  for (int line = 0; line < 100; ++line) {
    std::vector<Vec2> reported;  // a quick and flat curve by mouse
    const Vec2 from{start(random), start(random)};
    for (float x = 0; x < 180; x += 5)
      reported.push_back({std::round(from.x + x), std::round(from.y + 10 * x / 180 * (1 - x / 180))});
    const auto places = SmoothedLine::Of(WithRoundCorners(reported), 1.2f);
    for (std::size_t i = 4; i + 2 < places.size(); ++i)
      highest = std::max(highest, std::abs(places[i - 1].y - 2 * places[i].y + places[i + 1].y));
  }
  EXPECT_LT(highest, 0.12);
}

// While a line is drawn it ends in each place for a moment, and what is reported there is a little off.
TEST(SmoothedLine, ItsEndNeitherWagsNorBends) {
  constexpr float kPixel = 0.7f, kRadius = 150, kStep = 0.5f;  // pixels: some are told twice
  constexpr int kPiece = 9;                                    // steps
  std::vector<Vec2> reported, before;
  double bends = 0, moves = 0;
  int count = 0;
  for (float turned = 0; turned < 1.6f; turned += kStep / kRadius) {
    const Vec2 hand = Vec2{std::cos(turned), std::sin(turned)} * kRadius;
    reported.push_back(Vec2{std::round(hand.x), std::round(hand.y)} * kPixel);
    if (reported.size() < 60) continue;
    const auto places = SmoothedLine::Of(reported, kPixel);
    const Vec2 end = places.back(), middle = places.end()[-1 - kPiece], begin = places.end()[-1 - 2 * kPiece];
    const Vec2 a = middle - begin, b = end - middle;
    bends += std::pow(std::atan2(a.x * b.y - a.y * b.x, a.x * b.x + a.y * b.y), 2);
    for (std::size_t i = 0; i < before.size(); ++i) moves += Length(places[i] - before[i]) / kPixel * kStep;
    before = places, ++count;
  }
  EXPECT_LT(std::sqrt(bends / count), 0.07);  // the circle itself bends by 0.03
  EXPECT_LT(moves / count, 0.5);              // square pixels
}

TEST(SmoothedLine, ExactPointsAndAMouseThatRestsStay) {
  const std::vector<Vec2> stairs{{0, 0}, {1, 0}, {2, 0}, {3, 1}, {4, 1}, {5, 1}, {6, 2}}, rest(9, Vec2{3, 4});
  EXPECT_EQ(SmoothedLine::Of(stairs, 0), stairs);
  EXPECT_EQ(SmoothedLine::Of(rest, 1), rest);
}

// A target that remembers what it was told.
struct Recorder : BrushBase {
  std::vector<float> values;
  void SetKeyValue(Key, float value) override { values.push_back(value); }
};

Speed SpeedOf(Recorder& target) {
  Speed speed;
  speed.object = &target;
  speed.key = Key::BrushWidth;
  speed.speed.fromValue = 0, speed.speed.toValue = 100, speed.speed.from = 0, speed.speed.to = 1000;
  speed.pressure.fromValue = 0, speed.pressure.toValue = 10;
  return speed;
}

constexpr float kPi = std::numbers::pi_v<float>;

// Ahead, round a bend, and on.
std::vector<Vec2> Bend(float radius, float angle, float after) {
  constexpr float kStep = 0.5f, kBefore = 40;
  std::vector<Vec2> steps;
  for (float way = 0; way < kBefore + radius * angle + after; way += kStep) {
    const float turned = way < kBefore ? 0 : std::min((way - kBefore) / std::max(radius, 0.01f), angle);
    steps.push_back(Vec2{std::cos(turned), std::sin(turned)} * kStep);
  }
  return steps;
}

float Askew(Vec2 bristles, Vec2 way) {
  return std::abs(std::remainder(std::atan2(bristles.y, bristles.x) - std::atan2(way.y, way.x), kPi));
}

TEST(BristleAngles, TheyTurnWhereANewDirectionLasts) {
  constexpr float kRadius = 13, kLittle = 0.2f;
  struct Case {
    const char* what;
    std::vector<Vec2> steps;
    bool turn;
  };
  const Case cases[] = {{"to and fro", Bend(0.3f, kPi, 30), false},  {"to and fro in a bend", Bend(6, kPi, 30), false},
                        {"lifted after it", Bend(6, kPi, 7), false}, {"lifted in it", Bend(4, kPi / 2, 0), false},
                        {"a hook", Bend(0, kPi / 2, 6), false},      {"a corner", Bend(0, kPi / 2, 30), true},
                        {"a circle", Bend(20, 2 * kPi, 0), true},    {"a way round", Bend(20, kPi, 30), true}};
  for (const Case& c : cases) {
    const auto drawn = FindBristleAngles({}, c.steps, kRadius).drawn;
    for (std::size_t i = 0; i < drawn.size(); ++i)
      EXPECT_LT(Askew(drawn[i], c.turn ? c.steps[i] : Vec2{1, 0}), kLittle) << c.what << " at " << i;
  }
}

// As it is drawn: bit by bit, and what is decided is forgotten.
TEST(BristleAngles, BroadBrushesTurnAsSoonAsOthers) {
  for (const float radius : {3, 13, 40, 200}) {
    const std::vector<Vec2> corner = Bend(1, kPi / 2, 60);
    std::optional<Vec2> drawn;
    std::size_t begin = 0;
    for (std::size_t end = 1; end <= corner.size(); ++end) {
      const auto angles = FindBristleAngles(drawn, std::span(corner).subspan(begin, end - begin), radius);
      if (angles.decided > 0) drawn = angles.drawn[angles.decided - 1];
      begin += angles.decided;
      ASSERT_LT(end - begin, 100u) << radius;  // 50 points
    }
    EXPECT_LT(Askew(*drawn, {0, 1}), 0.1f) << radius;
  }
}

// All paint would jump from one side of a broad brush to the other.
TEST(BristleAngles, ShadingToAndFroDoesntTurnThemRound) {
  std::vector<Vec2> steps(7, Vec2{1, 0});
  for (const float way : {-1, 1, -1}) steps.insert(steps.end(), 14, Vec2{way, 0});
  for (std::size_t now = 5; now <= steps.size(); ++now)
    ASSERT_GT(FindBristleAngles({}, std::span(steps).first(now), 40).drawn[0].x, 0) << now;
}

TEST(BristleAngles, WhatIsDecidedStays) {
  constexpr float kRadius = 4;
  const std::vector<Vec2> straight(100, Vec2{0.8f, 0.6f});
  EXPECT_GT(FindBristleAngles(Vec2{1, 0}, straight, kRadius).decided, 90u);  // the rest is drawn in each frame
  std::mt19937 random(7);
  for (int round = 0; round < 20; ++round) {
    std::vector<Vec2> steps;
    float direction = 0, turning = 0;
    for (int i = 0; i < 300; ++i) {
      if (i % 20 == 0) turning = float(int(random() % 9) - 4) * 0.05f;
      direction += turning;
      steps.push_back({std::cos(direction), std::sin(direction)});
    }
    const auto all = FindBristleAngles({}, steps, kRadius).drawn;
    for (std::size_t now = 1; now < steps.size(); ++now) {
      const auto angles = FindBristleAngles({}, std::span(steps).first(now), kRadius);
      for (std::size_t i = 0; i < angles.decided; ++i) ASSERT_EQ(angles.drawn[i], all[i]) << now << ", " << i;
    }
  }
}

TEST(Animators, SpeedAndPressureBecomeValues) {
  struct Case {
    const char* what;
    float distance;  // in 10 ms
    float pressure;
    float ratio;
    PressureMode mode;
    float expected;
  };
  for (const Case& c :
       {Case{"slow", 0, -1, 1, PressureMode::Mix, 100}, Case{"a quarter", 2.5f, -1, 1, PressureMode::Mix, 75},
        Case{"too fast", 90, -1, 1, PressureMode::Mix, 0}, Case{"pressure alone", 2.5f, 0.5f, 1, PressureMode::Mix, 5},
        Case{"half and half", 2.5f, 0.5f, 0.5f, PressureMode::Mix, 40},
        Case{"multiplied", 2.5f, 0.5f, 1, PressureMode::Multiply, 375},
        Case{"speed alone", 2.5f, 0.5f, 0, PressureMode::Mix, 75}}) {
    Recorder target;
    Speed speed = SpeedOf(target);
    speed.pressureRatio = c.ratio, speed.pressureMode = c.mode;
    speed.Reset(At(0));
    speed.AddInputPoint(At(0, c.pressure), {0, 0}, 1);
    speed.AddInputPoint(At(10, c.pressure), {c.distance, 0}, 1);
    ASSERT_EQ(target.values.size(), 1u) << c.what;
    EXPECT_NEAR(target.values[0], c.expected, 1e-3) << c.what;
  }
}

TEST(Animators, CurvesBendBetweenTheirValues) {
  const auto at = [](float x, CurveType type, float gamma, float fromValue) {
    Curve curve{.fromValue = fromValue, .toValue = 10, .gamma = gamma, .type = type};
    curve.Apply(x, 0.01f, true);
    return curve.At(1);
  };
  EXPECT_NEAR(at(0.5f, CurveType::Gamma, 2, 0), 2.5, 1e-5);
  EXPECT_NEAR(at(0.5f, CurveType::Gamma, 2, 30), 25, 1e-5);
  EXPECT_NEAR(at(0.25f, CurveType::Symmetric, 2, 0), 1.25, 1e-5);
  EXPECT_NEAR(at(0.75f, CurveType::Symmetric, 2, 0), 8.75, 1e-5);

  // A fast start counts for no more than a part of the fastest speed.
  Recorder target;
  Speed speed = SpeedOf(target);
  speed.startSpeedMaxCoef = 0.5f;
  speed.Reset(At(0));
  speed.AddInputPoint(At(0), {0, 0}, 1);
  speed.AddInputPoint(At(10), {90, 0}, 1);
  speed.AddInputPoint(At(20), {180, 0}, 1);
  speed.ApplySegment(At(20), {{90, 0}, {180, 0}, 1});
  EXPECT_EQ(target.values, (std::vector<float>{50, 0}));
}

TEST(Animators, SmoothingTakesTheSameTimeAtAnySampleRate) {
  float reached[2];
  for (int i = 0; i < 2; ++i) {
    Recorder target;
    Speed speed = SpeedOf(target);
    speed.speed.filter = 0.1f;
    const int step = i ? 20 : 5;
    speed.Reset(At(0));
    speed.AddInputPoint(At(0), {0, 0}, 1);
    speed.AddInputPoint(At(8), {0, 0}, 1);                                                         // slow: 100
    for (int t = 8 + step; t <= 108; t += step) speed.AddInputPoint(At(t), {float(t) * 2, 0}, 1);  // fast: 0
    speed.ApplySegment(At(108), {{0, 0}, {1, 0}, 1});
    reached[i] = target.values.back();
  }
  EXPECT_NEAR(reached[0], reached[1], 0.01);
  EXPECT_LT(reached[0], 10);
}

// A quick mouse at an even speed would draw a line with lumps.
TEST(Animators, AClockOfMillisecondsDoesntShowInTheLine) {
  Recorder target;
  Speed speed = SpeedOf(target);
  speed.Reset(At(0));
  int time = 0;
  for (int i = 0; i < 40; ++i) {
    speed.AddInputPoint(At(time += i % 2 ? 1 : 3), {float(i), 0}, 1);
    speed.ApplySegment(At(time), {{0, 0}, {1, 0}, 1});
    if (i > 20) EXPECT_NEAR(target.values.back(), 50, 5) << i;
  }
}

// Whole pixels make stairs of a slope, which are longer than it: its line would be broader or narrower than a level
// one. And a hand that turns back at once hasn't been slow.
TEST(Animators, ALineIsAsBroadInAnyDirection) {
  for (const float slope : {0.f, 0.5f, 1.f})
    for (const int turn : {1000, 60}) {
      Recorder target;
      Speed speed = SpeedOf(target);
      speed.Reset(At(0));
      const float step = 0.5f / std::hypot(1.f, slope);  // 500 points a second
      for (int i = 0; i < 100; ++i) {
        const float x = step * float(i < turn ? i : 2 * turn - i);
        speed.AddInputPoint(At(i), {std::round(x), std::round(x * slope + 0.5f)}, 1);
        speed.ApplySegment(At(i), {{0, 0}, {1, 0}, 1});
        if (i > 20) EXPECT_NEAR(target.values.back(), 50, 9) << slope << ", " << i;
      }
    }
}

TEST(Animators, StrokesBeginAndEndInTheirRamps) {
  Recorder target;
  Speed speed = SpeedOf(target);
  speed.startDistance = 10, speed.startValue = 20, speed.endDistance = 20, speed.endValue = 4;
  speed.speed.fromValue = speed.speed.toValue = 50;
  speed.Reset(At(0));
  speed.AddInputPoint(At(0), {0, 0}, 1);
  speed.AddInputPoint(At(10), {0, 0}, 1);

  std::vector<AnimatorStates> points;
  for (int i = 0; i < 10; ++i) speed.SaveState(At(10), {{i * 10.f, 0}, {i * 10.f + 10, 0}, 1}, points.emplace_back());
  target.values.clear();
  for (int i = 0; i < 10; ++i) speed.RestoreState(90.f - 10.f * float(i), points[i], 0);
  EXPECT_EQ(target.values.front(), 50);  // far from the end: no ramp
  EXPECT_EQ(target.values[7], 50);       // 20 before it
  EXPECT_NEAR(target.values[8], 4 + 46 * std::sqrt(0.75f), 1e-3);
  EXPECT_EQ(target.values[9], 4);
}

TEST(Colors, HueSurvivesTheWayThereAndBack) {
  for (const Color& c : {Color{1, 0, 0.2f}, Color{0.9f, 0.1f, 0.5f}, Color{0, 1, 0}, Color{0.2f, 0.3f, 0.9f},
                         Color{0.5f, 0.5f, 0.5f}, Color{1, 1, 1}, Color{0, 0, 0}, Color{0.7f, 0.7f, 0.1f}}) {
    const Color back = Color_HslToRgb(Color_RgbToHsl(c));
    EXPECT_NEAR(back.r, c.r, 1e-4) << c.r << c.g << c.b;
    EXPECT_NEAR(back.g, c.g, 1e-4) << c.r << c.g << c.b;
    EXPECT_NEAR(back.b, c.b, 1e-4) << c.r << c.g << c.b;
  }
}

TEST(ColorMap, PaintLiesWhereItWasLeft) {
  ColorMap map;
  map.Reset(100, 80, 4);
  EXPECT_EQ(map.GetWidth(), 25);
  EXPECT_EQ(map.GetHeight(), 20);
  const Color red{1, 0, 0, 0.5f};
  map.Deposit(red, 40, 40, 8);
  EXPECT_FALSE(map.IsClean());
  EXPECT_EQ(map.Sample(40, 40), red);
  EXPECT_EQ(map.Sample(60, 40), ColorMap::kEmpty);
  map.Deposit(red, 40, 40, 8);
  EXPECT_EQ(map.Sample(40, 40), (Color{1, 0, 0, 0.75f}));
  map.Deposit({0, 0, 1, 1}, -3, 79, 4);  // half outside
  EXPECT_EQ(map.Sample(-50, 500), (Color{0, 0, 1, 1}));

  map.Snapshot();
  std::vector<Color> before(25 * 20);
  map.ReadSnapshotRect(0, 0, 25, 20, before.data());
  map.Clear();
  EXPECT_TRUE(map.IsClean());
  map.WriteRect(0, 0, 25, 20, before.data());
  EXPECT_EQ(map.Sample(40, 40), (Color{1, 0, 0, 0.75f}));
}

TEST(ColorMap, NothingComesOfNonsense) {
  ColorMap map;
  map.Reset(1, 1, 4);  // smaller than a cell
  EXPECT_EQ(map.GetWidth(), 1);
  const float nan = std::nanf(""), huge = 1e30f;
  for (float x : {nan, huge, -huge})
    for (float diameter : {nan, huge, 0.f, -1.f, 4.f}) map.Deposit({1, 0, 0, 1}, x, x, diameter);
  EXPECT_EQ(map.Sample(0, 0), ColorMap::kEmpty);
  EXPECT_TRUE(map.IsClean());
  EXPECT_EQ(map.Sample(nan, huge), ColorMap::kEmpty);
}

TEST(PaintMixing, BrushesPickUpWhatTheyCrossAndLoseItAgain) {
  ColorMap map;
  map.Reset(400, 40, 1);
  map.Deposit({0, 0, 1, 1}, 50, 20, 40);
  MixSettings settings;
  settings.rateIn = settings.rateOut = 0.3f, settings.period = 1,
  settings.writeDelay = 1000;  // more than there is room for
  const Color red{1, 0, 0, 1};
  Mixing mixing;
  mixing.Begin(settings, red);
  float blueInside = 0, blueOutside = 0;
  for (int x = 0; x < 400; ++x) {
    mixing.PickUp(settings, red, map, {float(x), 20});
    const Color mixed = mixing.Mix(settings, red);
    mixing.Deposit(settings, map, mixed, {float(x), 20}, 2);
    if (x == 65) blueInside = mixed.b;
    if (x == 160) blueOutside = mixed.b;
  }
  EXPECT_GT(blueInside, 0.95f);
  EXPECT_LT(blueOutside, 0.05f);
  EXPECT_EQ(map.Sample(350, 20), ColorMap::kEmpty);  // still waits
  mixing.WritePending(settings, map);
  EXPECT_GT(map.Sample(350, 20).r, 0.95f);
}

}  // namespace
}  // namespace engine
