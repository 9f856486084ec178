#pragma once
// The structure of a Photoshop document: where its layers and their channels lie. Every length is checked against what
// is left of its section, and nothing is unpacked yet. All spans point into the bytes that were given.

#include <optional>
#include <variant>

#include "document/formats/big_endian.h"

namespace psd {

constexpr int kLongestSide = 16384;
constexpr std::int64_t kMostCanvasPixels = 36'000'000;
constexpr std::int64_t kMostPixels = 1'000'000'000;  // of all layers
constexpr int kMostRecords = 999;

enum class Fault { NotPhotoshop, Damaged, TooLarge, ColorMode, Adjustments, Effects, Masks, BlendMode };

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
  std::optional<Fault> fault;  // why it can't be shown
};

struct File {
  int width = 0, height = 0;
  bool isGrey = false;
  ByteSpan colorProfile;        // empty: none
  std::vector<Record> records;  // bottom first; of a document without layers, its merged picture
};

std::variant<File, Fault> parse(ByteSpan bytes);

}  // namespace psd
