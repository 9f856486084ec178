#include "ui/common/look.h"

#include <gtest/gtest.h>

#include <cmath>

#include "tests/support/stage.h"

namespace {

double light(const QColor& color) {
  auto part = [](double value) { return value <= 0.04045 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4); };
  return 0.2126 * part(color.redF()) + 0.7152 * part(color.greenF()) + 0.0722 * part(color.blueF());
}

double contrast(const QColor& a, const QColor& b) {
  const auto [darker, lighter] = std::minmax({light(a), light(b)});
  return (lighter + 0.05) / (darker + 0.05);
}

TEST(Look, EveryTextCanBeRead) {
  Stage stage;
  const std::pair<const char*, QStringList> grounds[] = {{"ink", {"panel", "well", "blush", "r_background"}},
                                                         {"quiet", {"panel", "well", "blush"}},
                                                         {"quiet.table", {"r_background"}},
                                                         {"quiet.plaque", {"plaque"}},
                                                         {"panel", {"plaque"}},
                                                         {"accent.text", {"panel"}},
                                                         {"accent.table", {"r_background"}}};
  for (const auto& [text, below] : grounds)
    for (const QString& ground : below)
      EXPECT_GE(contrast(colorNamed(text), colorNamed(ground)), 4.5) << text << " on " << ground.toStdString();
}

}  // namespace
