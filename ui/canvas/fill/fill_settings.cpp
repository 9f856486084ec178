#include "ui/canvas/fill/fill_settings.h"

#include <algorithm>

float FillSettings::calibratedScale() const {
  const bool watercolor = std::any_of(grains.begin(), grains.end(), [](auto& g) { return g.contains("Watercolor"); });
  return watercolor ? 1 : scale * 1.3f + 0.2f;
}

std::vector<FillGrain> FillSettings::engineGrains() const {
  std::vector<FillGrain> all;
  for (int i = 0; i < std::min<int>(grains.size(), 3); ++i) {
    QStringList pictures = grains[i].split(':', Qt::SkipEmptyParts);
    for (auto& picture : pictures) picture.prepend("patterns/");
    all.push_back({pictures.join(':').toStdString(), grainFactors.value(i, 1), grainModes.value(i, 0)});
  }
  return all;
}
