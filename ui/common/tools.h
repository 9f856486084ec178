#pragma once
// The tools, a row each, with all that differs between them: whoever wants to know asks toolOf(preset).inks and the
// like. Rows without a button are for presets that lie in the box of another tool, or differ from the rest of theirs.

#include <algorithm>
#include <span>

#include "ui/common/preset_name.h"

struct Tool {
  enum class Box { Presets, Help, Guides, Pages };

  const char* key = "";             // of its button, its box and its help; the names of its presets begin with it
  const char* offeredBy = nullptr;  // the tool whose box has these presets; none: it has a button of its own
  Box box = Box::Presets;
  bool hairline = false;  // above its button

  bool inks = true;      // what it leaves can darken the paint below; one returns to it, and starts the day with it
  bool darkens = false;  // until the user chooses otherwise
  bool offersBlending = true;    // in its box, and not only on the card
  bool blendsColors = true;      // until the user chooses otherwise
  bool picksColor = true;        // by a long press
  bool straightens = true;       // its stroke, when the finger rests
  bool staysWet = false;         // until it dries by itself
  bool driesWithStroke = false;  // both are one undo step
  bool canErase = true;          // when the colour bar's eraser is chosen for it
  bool erases = false, cuts = false, fills = false;
  bool hasCells = false;     // its size is theirs
  bool sizesEvenly = false;  // otherwise the first half of the dial is for the thin sizes
};

// In the order of the tray.
inline constexpr Tool kTools[] = {
    {.key = "pencil", .offersBlending = false},
    {.key = "pen"},
    {.key = "marker", .darkens = true},
    {.key = "penbrush"},
    {.key = "pastel", .blendsColors = false},
    {.key = "paint"},
    {.key = "watercolor", .darkens = true, .staysWet = true},
    {.key = "airbrush"},
    {.key = "ink"},
    {.key = "decal", .box = Tool::Box::Pages, .hairline = true},
    {.key = "ruler", .box = Tool::Box::Guides},
    {.key = "letters", .box = Tool::Box::Pages},
    {.key = "smudge",
     .hairline = true,
     .inks = false,
     .picksColor = false,
     .straightens = false,
     .canErase = false,
     .sizesEvenly = true},
    {.key = "cutter",
     .box = Tool::Box::Help,
     .inks = false,
     .picksColor = false,
     .straightens = false,
     .canErase = false,
     .cuts = true},
    {.key = "eraser", .inks = false, .picksColor = false, .erases = true},

    {.key = "pastel.01", .offeredBy = "pastel"},
    {.key = "pastel.02", .offeredBy = "pastel"},
    {.key = "ink.04", .offeredBy = "ink", .driesWithStroke = true},
    {.key = "ink.05", .offeredBy = "ink", .driesWithStroke = true},
    {.key = "fill", .offeredBy = "decal", .straightens = false, .fills = true, .sizesEvenly = true},
    {.key = "pixelator", .offeredBy = "smudge", .inks = false, .hasCells = true, .sizesEvenly = true},
};

// Those with a button.
inline constexpr std::span kTray(std::begin(kTools), std::ranges::find_if(kTools, &Tool::offeredBy));

// By a tool's key or a preset's name. Whatever the table doesn't know is a plain brush.
inline const Tool& toolOf(const QString& name) {
  static constexpr Tool kPlain;
  const Tool* found = &kPlain;
  for (const Tool& tool : kTools) {
    const QLatin1StringView key(tool.key);
    const bool begins = name.startsWith(key) && (name.size() == key.size() || name[key.size()] == '.');
    if (begins) found = &tool;  // the later row knows more
  }
  return *found;
}
inline const Tool& toolOf(const PresetName& preset) { return toolOf(preset.bare); }
