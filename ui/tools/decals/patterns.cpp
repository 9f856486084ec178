#include "ui/tools/decals/patterns.h"

#include <array>
#include <numbers>

namespace {
enum Column { Plain, Decals, Grits, FirstHatch, FirstNumbered = 6 };

constexpr float kEighth = std::numbers::pi_v<float> / 4;  // of a turn
constexpr const char* kWatercolor = "A_Watercolor_B1.large.xml:A_Watercolor_C1.large.xml";

struct Grain {
  const char* file;
  float rotation = 0;
};
constexpr std::array<Grain, kPatternRows> kDecalGrains{{{kWatercolor},
                                                        {"102-Pastel 02.xml"},
                                                        {"hatch.g.xml", kEighth},
                                                        {"hatch.i.xml", 3 * kEighth},
                                                        {"jap.round.04.xml"}}};
constexpr std::array<Grain, kPatternRows> kGritGrains{
    {{kWatercolor}, {"101-Texture Grit 02.xml"}, {"102-Pastel 02.xml"}, {"103-halftone.xml"}, {"104-halftone.xml"}}};
constexpr std::array kHatches{"hatch.g", "hatch.h", "hatch.i"};
constexpr std::array<float, kPatternRows> kHatchRotations{0, kEighth, 3 * kEighth, 2 * kEighth, 0};
// From the column FirstNumbered on; "%1" is the row's number.
constexpr std::array kNumberedGrains{"jap.flower.0%1", "jap.round.0%1", "jap.squre.0%1", "RA0%1", "RA0%1b",
                                     "RA0%1c",         "T0%1",          "V0%1",          "S0%1"};

constexpr std::array kDecalImages{"grit01.png", "grit03.png", "hatch.g.bt.2.png", "hatch.i.bt.3.png",
                                  "jap.round.04.bt.png"};
// From the column Grits on.
constexpr std::array kWallPaperImages{"grit0%1",
                                      "hatch.g.bt.%1",
                                      "hatch.h.bt.%1",
                                      "hatch.i.bt.%1",
                                      "jap.flower.0%1.bt",
                                      "jap.round.0%1.bt",
                                      "jap.squre.0%1.bt",
                                      "RA0%1",
                                      "RA0%1b",
                                      "RA0%1c",
                                      "T0%1",
                                      "V0%1",
                                      "S0%1"};

QList<int> firstTags(bool oneColumn) { return oneColumn ? QList{0, 2, 4, 5, 6} : QList{0, 1, 2, 3, 4, 5, 6, 7, 8, 9}; }
}  // namespace

double opacityOfPlainTile(int tag) { return double(tag + 1) / kPatternRows; }

FillSettings fillSettingsOfTag(int tag) {
  FillSettings fill{.grainFactors = {1}, .grainModes = {0}, .edgePreset = "fill.pastel"};
  fill.setCalibratedScale(1);
  if (tag < 0 || tag >= kPatternTags) return fill;
  const size_t column = size_t(tag / kPatternRows), row = size_t(tag % kPatternRows);
  if (column == Plain) {
    fill.opacity = float(opacityOfPlainTile(tag));
    fill.edgePreset.clear();
  } else if (column < FirstHatch) {
    const Grain& grain = (column == Decals ? kDecalGrains : kGritGrains)[row];
    fill.grains = {grain.file};
    fill.rotation = grain.rotation;
  } else if (column < FirstNumbered) {
    fill.grains = {QString(kHatches[column - FirstHatch]) + (row == 0 ? ".0.xml" : ".xml")};
    fill.rotation = kHatchRotations[row];
  } else {
    fill.grains = {QString(kNumberedGrains[column - FirstNumbered]).arg(row + 1) + ".xml"};
  }
  if (fill.grains.contains(kWatercolor)) {
    fill.grainFactors = {0.3f};
    fill.grainModes = {0, 0};
    fill.edgePreset = "fill.watercolor";
    fill.opacity = 0.7f;
  }
  return fill;
}

QList<PatternTile> decalTiles(bool oneColumn) {
  QList<PatternTile> tiles;
  for (int tag : firstTags(oneColumn))
    tiles.append({tag, tag < kPatternRows ? QString() : kDecalImages[size_t(tag - kPatternRows)]});
  return tiles;
}

QList<PatternTile> wallPaperTiles(bool oneColumn) {
  QList<PatternTile> tiles;
  for (int tag : firstTags(oneColumn))
    tiles.append({tag, {}, tag < kPatternRows ? std::nullopt : std::optional(tag - kPatternRows)});
  for (int tag = Grits * kPatternRows; tag < kPatternTags; ++tag)
    tiles.append(
        {tag, QString(kWallPaperImages[size_t(tag / kPatternRows - Grits)]).arg(tag % kPatternRows + 1) + ".png"});
  return tiles;
}
