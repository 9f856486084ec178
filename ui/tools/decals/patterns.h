#pragma once
// The fill patterns, by tag: a table of five rows, in which a tag is column × 5 + row.

#include <optional>

#include "ui/canvas/fill/fill_settings.h"

inline constexpr int kPatternRows = 5, kPatternTags = 75;
inline constexpr int kDefaultPatternTag = 11;  // grit; of the first time

// What a filling preset does.
enum class PatternMode {
  Fill = 0,  // a tap fills the area under it
  Draw = 1,  // a marker paints the pattern
  Area = 2   // a stroke fills what it surrounds
};

FillSettings fillSettingsOfTag(int tag);
double opacityOfPlainTile(int tag);  // the first column is plain colour

struct PatternTile {
  int tag = 0;
  QString imageName;            // a mask; none: plain colour, or a gradient
  std::optional<int> gradient;  // its kind
};
QList<PatternTile> decalTiles(bool oneColumn);
QList<PatternTile> wallPaperTiles(bool oneColumn);  // all that could be; not every picture ships
