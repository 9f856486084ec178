#pragma once
// The structure of a Photoshop document: where its layers and their channels lie. Every length is checked against what
// is left of its section, and nothing is unpacked yet. All spans point into the bytes that were given.

#include <optional>
#include <variant>

#include "document/formats/big_endian.h"

namespace psd {

constexpr std::int64_t kMostCanvasPixels = 36'000'000;
constexpr std::int64_t kMostPixels = 1'000'000'000;  // of all layers
constexpr int kMostRecords = 999;

enum class Fault {
  NotPhotoshop,
  Damaged,
  TooLarge,
  NoLayers,      // it only has its merged picture
  ForeignLayers  // effects, adjustments, blend modes or colours that a drawing's layers don't have
};

struct Box {
  int left = 0, top = 0, width = 0, height = 0;
  std::int64_t area() const { return std::int64_t(width) * height; }
};

enum class Compression { Raw, PackBits, Zip, ZipWithPrediction };

// One byte a pixel.
struct Plane {
  Box box;
  Compression compression = Compression::Raw;
  ByteSpan rowLengths;  // of PackBits
  ByteSpan data;
};

struct Mask {
  Plane plane;
  std::uint8_t outside = 255;  // its value beyond its box
  std::uint8_t density = 255;  // how much of it counts

  ByteSpan path;  // or its outlines: see psd_path.h
  bool isPathInverted = false;
};

struct Record {
  enum class Kind { Pixels, Adjustment, Group, EndOfGroup } kind = Kind::Pixels;
  Box box;
  std::optional<Plane> colors[3], alpha;  // a grey document has the first colour only
  std::vector<Mask> masks;
  std::string_view blendKey = "norm";
  double opacity = 1;
  bool visible = true, transparencyProtected = false;
  bool clipped = false, blendsClippedAsGroup = true;
  bool isForeign = false;  // it can't be shown
};

struct File {
  int width = 0, height = 0;
  bool isGrey = false;
  ByteSpan colorProfile;        // empty: none
  std::vector<Record> records;  // bottom first
};
std::variant<File, Fault> parse(ByteSpan bytes);

// The picture of all layers, which most programs store beside them.
struct Merged {
  enum class Mode { Bitmap = 0, Grey = 1, Indexed = 2, Rgb = 3, Inks = 4, Duotone = 8, Lab = 9 } mode = Mode::Rgb;
  int width = 0, height = 0;
  int depth = 8;                // bits of a sample
  std::vector<Plane> channels;  // their boxes count bytes instead of pixels
  bool isTransparent = false;   // the last channel tells where; the colours are mostly laid on white
  ByteSpan palette, colorProfile;
};
std::optional<Merged> parseMerged(ByteSpan bytes);  // none: it lacks it, or the program that wrote it says that it does

}  // namespace psd
