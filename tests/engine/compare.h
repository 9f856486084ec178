#pragma once
// Compares two pictures of the drawing. When they differ, both and their difference are saved side by side.

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "engine/gl/png.h"

inline void ExpectSamePicture(const std::vector<std::uint8_t>& actual, const std::vector<std::uint8_t>& expected,
                              int width, const std::string& what, int tolerance = 0) {
  ASSERT_EQ(actual.size(), expected.size()) << what;
  int worst = 0;
  std::size_t different = 0;
  for (std::size_t i = 0; i < actual.size(); ++i) {
    const int difference = std::abs(actual[i] - expected[i]);
    worst = std::max(worst, difference);
    different += difference > tolerance;
  }
  if (different == 0) return;

  const int height = int(actual.size()) / 4 / width;
  std::vector<std::uint8_t> sheet(actual.size() * 3);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width * 4; ++x) {
      const std::size_t from = std::size_t(y) * width * 4 + x, to = std::size_t(y) * width * 12 + x;
      sheet[to] = actual[from], sheet[to + width * 4] = expected[from];
      sheet[to + width * 8] =
          std::uint8_t(x % 4 == 3 ? 255 : std::min(4 * std::abs(actual[from] - expected[from]), 255));
    }
  std::string name = what;
  std::ranges::replace_if(
      name, [](unsigned char c) { return !std::isalnum(c); }, '-');
  const auto file = std::filesystem::temp_directory_path() / ("actual-expected-difference-" + name + ".png");
  const auto png = engine::Png_EncodeRGBA(width * 3, height, sheet.data());
  std::ofstream(file, std::ios::binary).write(reinterpret_cast<const char*>(png.data()), std::streamsize(png.size()));
  ADD_FAILURE() << what << ": " << different << " values differ, by up to " << worst << ": " << file;
}
