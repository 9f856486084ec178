// What makes the shipped brushes look like their materials, as far as it can be counted.
#include <gtest/gtest.h>

#include <numeric>

#include "tools/src/player.h"

namespace {

constexpr int kWidth = 400, kHeight = 120;

std::vector<std::uint8_t> Drawn(const std::string& script, int layer = 1) {
  Player player;
  player.Play("canvas 400 120 2\n" + script);
  return player.LayerPixels(layer);
}

TEST(Materials, PensHaveSmoothRims) {
  for (const std::string pen : {"pen.01", "pen.03", "pen.04", "ink.01", "ink.02", "penbrush.01", "penbrush.02.taper"})
    for (const std::string pressure : {"0.3", "1"}) {
      const auto pixels = Drawn("preset " + pen + "\nstroke 10,40," + pressure + " 390,60," + pressure);
      int partlyCovered = 0;
      for (std::size_t i = 3; i < pixels.size(); i += 4) partlyCovered += pixels[i] > 25 && pixels[i] < 230;
      EXPECT_GT(partlyCovered, 380) << pen << " at " << pressure << ": at least one pixel a column";
    }
}

TEST(Materials, BlueDragsFreshYellowAlong) {
  for (const std::string paint : {"paint.01", "paint.02", "paint.03", "paint.04"}) {
    const auto pixels = Drawn("preset " + paint +
                              "\ncolor 1 0.85 0\nstroke 120,0,1 120,120,1\nstroke 160,0,1 160,120,1\n"
                              "color 0 0.2 0.8\nstroke 10,60,0.7 390,60,0.7");
    double red = 0, alpha = 0;
    for (int y = kHeight / 2 - 10; y < kHeight / 2 + 10; ++y)
      red += pixels[4 * (y * kWidth + 220)], alpha += pixels[4 * (y * kWidth + 220) + 3];
    EXPECT_GT(red / alpha, 0.1) << paint << ", beyond the yellow";
    EXPECT_LT(red / alpha, 0.7) << paint << " keeps some of its blue";
  }
}

// Everybody shades to and fro without lifting the pencil.
TEST(Materials, PassesOfOneStrokeAddUpAsStrokesDo) {
  const std::string there = " 40,60,0.5 360,60,0.5", back = " 360,60,0.5 40,60,0.5";
  const auto opacity = [](const std::string& script) {
    const auto pixels = Drawn(script);
    double alpha = 0;
    for (int x = 100; x < 300; ++x)
      for (int y = 59; y < 62; ++y) alpha += pixels[4 * (y * kWidth + x) + 3] / 255.0;
    return alpha / 600;
  };
  for (const std::string dry : {"pencil.01", "pencil.02", "pencil.03", "pastel.01", "pastel.04"}) {
    const std::string preset = "preset " + dry + "\nstroke", six = there + "\nstroke" + back + "\nstroke";
    const double one = opacity(preset + there), shaded = opacity(preset + there + there + there + " 40,60,0.5");
    const double strokes = opacity(preset + six + six + there + "\nstroke" + back);
    EXPECT_GT(shaded, 0.85 * strokes) << dry;
    EXPECT_LT(one, 0.8 * shaded) << dry << ": a single line stays light";
  }
}

TEST(Materials, OnlyPaintThatIsThereMixes) {
  const std::string yellow = "color 1 0.85 0\nstroke 10,60,0.8 390,60,0.8\n";
  const std::string rubOut = "erase 1\nstroke 5,60,1 395,60,1\nerase 0\n";
  const struct {
    const char* name;
    std::string before;
    int layer;
    bool mixes;
  } cases[]{
      {"yellow", yellow, 1, true},
      {"it was erased", yellow + rubOut, 1, false},
      {"the eraser had its colour", "color 1 0.85 0\n" + rubOut, 1, false},
      {"erasing was taken back", yellow + rubOut + "undo\n", 1, true},
      {"and done again", yellow + rubOut + "undo\nredo\n", 1, false},
      {"a locked layer can't be erased", yellow + "lock 1 1\n" + rubOut + "lock 1 0\n", 1, true},
      {"it is on another layer", "add\ncurrent 1\n" + yellow + yellow + "current 2\nundo\n", 2, false},
  };
  for (const std::string paint : {"paint.02", "paint.04"})
    for (const auto& [name, before, layer, mixes] : cases) {
      const auto pixels =
          Drawn("preset " + paint + "\n" + before + "color 0 0.2 0.8\nstroke 200,5,0.8 200,115,0.8", layer);
      double red = 0, alpha = 1;
      for (int y = 65; y < 85; ++y)
        for (int x = 195; x < 205; ++x) red += pixels[4 * (y * kWidth + x)], alpha += pixels[4 * (y * kWidth + x) + 3];
      EXPECT_EQ(red / alpha > 0.05, mixes) << paint << ", " << name << ": " << red / alpha;
    }
}

// What repeats is seen at once in a sky: no picture that is moved aside looks like itself.
TEST(Materials, WashesDontRepeat) {
  constexpr int width = 640, height = 96, margin = 32, step = 4;
  for (const std::string wash :
       {"watercolor.01", "watercolor.02", "watercolor.03", "watercolor.chinese.ink", "ink.04", "ink.05"}) {
    Player player;
    std::string stroke = "stroke";
    for (int y = 0; y <= height; y += 16)
      for (const int x : {0, width})
        stroke += " " + std::to_string(y / 16 % 2 ? width - x : x) + "," + std::to_string(y);
    player.Play("canvas 640 96 1\npreset " + wash + "\nsize 1\ncolor 0.2 0.4 0.8\n" + stroke + "\ndry");
    const auto pixels = player.Pixels();

    // Means of small squares, less the mean of their row.
    std::vector<std::vector<double>> rows;
    for (int y = margin; y < height - margin; y += step) {
      auto& row = rows.emplace_back();
      for (int x = margin; x < width - margin; ++x) {
        double sum = 0;
        for (int i = 0; i < step * step; ++i) sum += pixels[4 * ((y + i / step) * width + x + i % step)];
        row.push_back(sum);
      }
      const double mean = std::accumulate(row.begin(), row.end(), 0.0) / double(row.size());
      for (double& value : row) value -= mean;
    }
    double worst = 0;
    int where = 0;
    for (int shift = 110; shift <= 300; ++shift) {
      double both = 0, one = 1, other = 1;
      for (const auto& row : rows)
        for (std::size_t x = 0; x + shift < row.size(); x += step)
          both += row[x] * row[x + shift], one += row[x] * row[x], other += row[x + shift] * row[x + shift];
      if (const double likeness = both / std::sqrt(one * other); likeness > worst) worst = likeness, where = shift;
    }
    EXPECT_LT(worst, 0.75) << wash << " repeats after " << where << " pixels";
  }
}

TEST(Materials, ToolsLeaveMoreHereThanThere) {
  const std::string knife = "preset paint.04\nstroke 10,20,0.6 380,20,0.6 380,60,0.6 20,60,0.6 20,100,0.6 390,100,0.6";
  const auto line = [](int milliseconds) {  // from sample to sample
    std::string samples;
    for (int i = 0; i <= 10; ++i)
      samples += (i == 0   ? "down "
                  : i < 10 ? "move "
                           : "up ") +
                 std::to_string(5000 + i * milliseconds) + " " + std::to_string(40 + 32 * i) + " 60 0.5\n";
    return samples + "frame\ndry";
  };
  const struct {
    const char* name;
    std::string here, there;
    int top, otherTop;  // of bands 40 pixels high
    double times;
  } cases[]{
      {"the knife runs out of paint", knife, knife, 0, 80, 3},
      {"a quick dry wash skips", "preset watercolor.02\n" + line(300), "preset watercolor.02\n" + line(8), 40, 40, 1.3},
      {"a reed is broad across its cut", "preset ink.03\nstroke 160,20,0.6 240,100,0.6",
       "preset ink.03\nstroke 240,20,0.6 160,100,0.6", 40, 40, 1.7},
  };
  for (const auto& [name, here, there, top, otherTop, times] : cases) {
    const auto paint = [](const std::string& script, int from) {
      const auto pixels = Drawn(script);
      double alpha = 0;
      for (int i = from * kWidth; i < (from + 10) * kWidth; ++i) alpha += pixels[4 * i + 3] / 255.0;
      return alpha;
    };
    const double more = paint(here, top + 15), less = paint(there, otherTop + 15);
    EXPECT_GT(more, times * less) << name << ": " << more << " and " << less;
  }
}

TEST(Materials, ADryBrushKeepsItsStreaksOnOneSide) {
  for (const std::string pressure : {",0.6", ""})  // by pen and mouse
    for (const int way : {1, -1})
      for (const int rise : {-12, 12})
        for (const int slip : {0, 4}) {  // back, as it is set down
          const auto point = [&](int x, int y) {
            return " " + std::to_string(200 + way * x) + "," + std::to_string(y) + pressure;
          };
          const std::string stroke = point(-150, 60) + (slip ? point(-150 - slip, 60) : "") + point(150, 60 + rise);
          const auto pixels = Drawn("preset penbrush.03\nstroke" + stroke);
          double right = 0;  // from the line's middle to its paint, as one looks along
          for (int x = 150; x < 250; ++x) {
            double paint = 0, where = 0, first = kHeight, last = 0;
            for (int y = 0; y < kHeight; ++y) {
              const double alpha = pixels[4 * (y * kWidth + x) + 3] / 255.0;
              paint += alpha, where += alpha * y;
              if (alpha > 0.2) first = std::min<double>(first, y), last = y;
            }
            right += way * (where / paint - (first + last) / 2) / 100;
          }
          EXPECT_GT(right, 0.5) << stroke;
        }
}

TEST(Materials, AReedsSlitOpensUnderStrongPressure) {
  for (const auto& [pressure, opens] : {std::pair{"0.4", false}, {"0.7", false}, {"1", true}}) {
    const std::string way = std::string(" 150,10,") + pressure + " 250,110," + pressure;
    const auto pixels = Drawn("preset ink.03\nsize 0.9\nstroke" + way);
    double slit = 0, beside = 0;
    for (int i = 30; i < 70; ++i) {
      const auto alpha = [&](int x, int y) { return pixels[4 * (y * kWidth + x) + 3] / 255.0; };
      slit += alpha(155 + i, 5 + i), beside += alpha(145 + i, 15 + i);
    }
    EXPECT_EQ(slit < 0.9 * beside, opens) << pressure << ": " << slit << " and " << beside;
  }
}

TEST(Materials, GouacheCoversEvenly) {
  std::string stroke = "stroke";
  for (int y = 0; y <= kHeight; y += 20)
    stroke += (y % 40 ? " 400," : " 0,") + std::to_string(y) + (y % 40 ? " 0," : " 400,") + std::to_string(y);
  const auto pixels = Drawn("preset paint.03\ncolor 0.3 0.55 0.5\n" + stroke);
  double difference = 0;
  int count = 0;
  for (int y = 30; y < 70; ++y)
    for (int x = 50; x < 350; ++x, ++count)
      difference += std::abs(pixels[4 * (y * kWidth + x) + 1] - pixels[4 * ((y + 20) * kWidth + x) + 1]);
  EXPECT_LT(difference / count, 1) << "one row beside the next";
}

}  // namespace
