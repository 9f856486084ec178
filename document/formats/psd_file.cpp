#include "document/formats/psd_file.h"

#include <algorithm>

namespace psd {
namespace {

using namespace std::string_view_literals;

constexpr int kGreyMode = 1, kRgbMode = 3;
constexpr int kAlphaChannel = -1, kMaskChannel = -2;
constexpr int kMostChannels = 56;
constexpr std::int64_t kFarthest = 300'000;  // no edge of a layer lies further out

constexpr std::string_view kAdjustments[] = {"brit", "levl", "curv", "expA", "vibA", "hue ", "hue2", "blnc", "blwh",
                                             "phfl", "mixr", "clrL", "nvrt", "post", "thrs", "grdm", "selc"};
constexpr std::string_view kFills[] = {"SoCo", "GdFl", "PtFl"};
constexpr std::string_view kArtboards[] = {"artb", "artd", "abdd"};  // groups with a colour, which cut off their layers

bool isOneOf(std::string_view key, std::span<const std::string_view> keys) {
  return std::ranges::find(keys, key) != keys.end();
}

// What a record says of its channels. Their data follow after the last record.
struct Channels {
  struct Entry {
    int id;
    std::uint32_t length;
  };
  std::vector<Entry> entries;
  std::optional<Mask> mask, path;
  bool isShape = false;                                    // its path has made the pixels
  bool isMaskFromPath = false, hasMaskBesidePath = false;  // programs differ in which of two masks counts both
  std::uint8_t pathDensity = 255;
  std::optional<bool> hasEffects;
  bool hasOldEffects = false;
};

std::optional<Box> readBox(BigEndianReader& in) {
  const std::int64_t top = in.i32(), left = in.i32(), bottom = in.i32(), right = in.i32();
  if (bottom < top || right < left || std::min(top, left) < -kFarthest || std::max(bottom, right) > kFarthest)
    return {};
  return Box{int(left), int(top), int(right - left), int(bottom - top)};
}

bool isZero(ByteSpan bytes) {
  return std::ranges::all_of(bytes, [](std::uint8_t byte) { return byte == 0; });
}

bool readMasks(ByteSpan section, Channels& channels, Record& record) {
  constexpr int kDisabled = 2, kFromPath = 8, kHasParameters = 16;
  constexpr std::size_t kLengthWithSecondMask = 36, kSecondMaskLength = 18;
  if (section.empty()) return true;
  BigEndianReader in(section);
  const auto box = readBox(in);
  const std::uint8_t outside = in.u8(), flags = in.u8();
  if (!box || in.failed()) return false;
  if (!(flags & kDisabled)) channels.mask = Mask{{.box = *box}, outside};
  channels.isMaskFromPath = flags & kFromPath;
  channels.hasMaskBesidePath = section.size() >= kLengthWithSecondMask;
  if (channels.hasMaskBesidePath) in.skip(kSecondMaskLength);
  if (!(flags & kHasParameters) || !channels.mask) return true;
  constexpr int kDensity = 1, kFeather = 2, kPathDensity = 4, kPathFeather = 8;
  const int parameters = in.u8();
  const std::uint8_t density = parameters & kDensity ? in.u8() : 255;
  const bool isSoft = parameters & kFeather && !isZero(in.bytes(8));
  channels.pathDensity = parameters & kPathDensity ? in.u8() : 255;
  const bool isPathSoft = parameters & kPathFeather && !isZero(in.bytes(8));
  channels.mask->density = density;
  const bool isFaintPath = channels.isMaskFromPath && (density != 255 || channels.pathDensity != 255);
  if (isSoft || isPathSoft || isFaintPath) record.isForeign = true;
  return true;
}

// For which tones the layer and what lies below it show, channel by channel.
bool hasBlendingRanges(ByteSpan section) {
  constexpr std::uint32_t kAllTones = 0x0000ffff;
  if (isZero(section)) return false;  // as some programs leave it
  for (BigEndianReader in(section); in.left() >= 4;)
    if (in.u32() != kAllTones) return true;
  return false;
}

// A path without any outline masks nothing.
bool hasOutline(BigEndianReader path) {
  constexpr std::size_t kRecordLength = 26;
  constexpr int kClosed = 0, kOpen = 3;
  while (path.left() >= kRecordLength) {
    const int kind = BigEndianReader(path.bytes(kRecordLength)).u16();
    if (kind == kClosed || kind == kOpen) return true;
  }
  return false;
}

// Effects are a tree of named values, in which each has a switch of its own beside the one for all.
bool hasActiveEffect(std::string_view effects) {
  return effects.find("masterFXSwitchbool\0"sv) == effects.npos && effects.find("enabbool\1"sv) != effects.npos;
}

// As old versions keep them; newer ones write both.
bool hasActiveOldEffect(ByteSpan effects) {
  constexpr struct {
    std::string_view key;
    std::size_t enabled;  // where that byte lies
  } kEffects[] = {{"dsdw", 38}, {"isdw", 38}, {"oglw", 30}, {"iglw", 30}, {"bevl", 55}, {"sofi", 23}};
  BigEndianReader in(effects);
  in.skip(2);
  for (int count = in.u16(); count > 0 && !in.failed(); --count) {
    in.skip(4);
    const std::string_view key = in.text(4);
    const ByteSpan effect = in.section();
    for (const auto& known : kEffects)
      if (known.key == key && effect.size() > known.enabled && effect[known.enabled]) return true;
  }
  return false;
}

void readExtra(std::string_view key, ByteSpan data, Record& record, Channels& channels) {
  BigEndianReader in(data);
  if (key == "lsct" || key == "lsdk") {
    constexpr std::uint32_t kOpenGroup = 1, kClosedGroup = 2, kDivider = 3;
    const std::uint32_t type = in.u32();
    if (type == kOpenGroup || type == kClosedGroup) record.kind = Record::Kind::Group;
    if (type == kDivider) record.kind = Record::Kind::EndOfGroup;
    if (in.left() >= 8 && in.text(4) == "8BIM") record.blendKey = in.text(4);
  } else if (key == "iOpa") {
    record.opacity *= in.u8() / 255.0;
  } else if (key == "lfx2" || key == "lmfx") {
    channels.hasEffects = hasActiveEffect(in.text(in.left()));
  } else if (key == "lrFX") {
    channels.hasOldEffects = hasActiveOldEffect(data);
  } else if (key == "clbl") {
    record.blendsClippedAsGroup = in.u8() != 0;
  } else if ((key == "knko" && in.u8() != 0) || (key == "brst" && !data.empty()) || isOneOf(key, kArtboards)) {
    record.isForeign = true;  // the first cuts through the layers below, the second leaves out a colour
  } else if (key == "vmsk" || key == "vsms") {
    constexpr std::uint32_t kInverted = 1, kDisabled = 4;
    in.skip(4);
    const std::uint32_t flags = in.u32();
    if (!(flags & kDisabled) && hasOutline(in))
      channels.path = Mask{.path = in.bytes(in.left()), .isPathInverted = (flags & kInverted) != 0};
  } else if (isOneOf(key, kFills)) {  // one that comes with its pixels is a layer like any other
    channels.isShape = true;
    if (record.box.area() == 0) record.kind = Record::Kind::Adjustment;
  } else if (isOneOf(key, kAdjustments)) {
    record.kind = Record::Kind::Adjustment;
  }
}

bool readRecord(BigEndianReader& in, Record& record, Channels& channels) {
  constexpr int kProtected = 1, kHidden = 2, kExtraHeadLength = 12;
  const auto box = readBox(in);
  const int count = in.u16();
  if (!box || count > kMostChannels) return false;
  record.box = *box;
  for (int i = 0; i < count; ++i) channels.entries.push_back({in.i16(), in.u32()});
  if (in.text(4) != "8BIM") return false;
  record.blendKey = in.text(4);
  record.opacity = in.u8() / 255.0;
  record.clipped = in.u8() != 0;
  const int flags = in.u8();
  record.transparencyProtected = flags & kProtected;
  record.visible = !(flags & kHidden);
  in.skip(1);

  BigEndianReader extra(in.section());
  if (!readMasks(extra.section(), channels, record)) return false;
  if (hasBlendingRanges(extra.section())) record.isForeign = true;
  const int nameLength = extra.u8();
  extra.skip(std::min(std::size_t(nameLength | 3), extra.left()));  // padded to four, with its length
  while (extra.left() >= kExtraHeadLength) {
    const std::string_view signature = extra.text(4), key = extra.text(4);
    if (signature != "8BIM" && signature != "8B64") break;
    const ByteSpan data = extra.section();
    readExtra(key, data, record, channels);
    if (data.size() % 2 && extra.left() > 0) extra.skip(1);
  }
  if (channels.hasEffects.value_or(channels.hasOldEffects)) record.isForeign = true;
  if (channels.path && channels.hasMaskBesidePath) record.isForeign = true;
  if (channels.path && !channels.isShape && !(channels.isMaskFromPath && channels.mask)) {
    channels.path->density = channels.pathDensity;
    record.masks.push_back(*channels.path);
  }
  return !in.failed() && !extra.failed();
}

std::optional<Plane> planeOf(ByteSpan channel, Box box) {
  if (box.area() == 0) return Plane{.box = {}};
  BigEndianReader in(channel);
  const int compression = in.u16();
  if (compression > int(Compression::ZipWithPrediction)) return {};
  Plane plane{box, Compression(compression)};
  if (plane.compression == Compression::PackBits) plane.rowLengths = in.bytes(2 * std::uint64_t(box.height));
  plane.data = in.bytes(in.left());
  return in.failed() ? std::nullopt : std::optional(plane);
}

bool readChannels(BigEndianReader& in, const Channels& channels, int colors, Record& record) {
  for (const auto [id, length] : channels.entries) {
    const ByteSpan data = in.bytes(length);
    if (id >= kAlphaChannel && id < colors) {
      std::optional<Plane>& plane = id == kAlphaChannel ? record.alpha : record.colors[id];
      plane = planeOf(data, record.box);
      if (!plane) return false;
    } else if (id == kMaskChannel && channels.mask) {
      const auto plane = planeOf(data, channels.mask->plane.box);
      if (!plane) return false;
      record.masks.push_back({*plane, channels.mask->outside, channels.mask->density});
    }
  }
  const bool hasColors = std::all_of(record.colors, record.colors + colors, [](const auto& plane) { return !!plane; });
  return !in.failed() && (hasColors || record.box.area() == 0);
}

std::optional<Fault> readLayers(ByteSpan section, int colors, File& file) {
  if (section.empty()) return {};
  BigEndianReader outer(section);
  BigEndianReader in(outer.section());
  if (outer.failed()) return Fault::Damaged;
  if (in.left() == 0) return {};
  const auto count = std::size_t(std::abs(in.i16()));
  if (count > kMostRecords) return Fault::TooLarge;
  file.records.resize(count);
  std::vector<Channels> channels(count);
  for (std::size_t i = 0; i < count; ++i)
    if (!readRecord(in, file.records[i], channels[i])) return Fault::Damaged;
  for (std::size_t i = 0; i < count; ++i)
    if (!readChannels(in, channels[i], colors, file.records[i])) return Fault::Damaged;
  return {};
}

struct Sections {
  int version = 0, channels = 0, width = 0, height = 0, depth = 0, mode = 0;
  ByteSpan palette, resources, layers, merged;
};

std::variant<Sections, Fault> sectionsOf(ByteSpan bytes) {
  constexpr int kLargeFormat = 2, kLongestSide = 30'000;
  BigEndianReader in(bytes);
  if (in.text(4) != "8BPS") return Fault::NotPhotoshop;
  const int version = in.u16();
  in.skip(6);
  const int channels = in.u16();
  const std::uint32_t height = in.u32(), width = in.u32();
  const int depth = in.u16(), mode = in.u16();
  if (in.failed() || width == 0 || height == 0) return Fault::Damaged;
  if (version == kLargeFormat || std::max(width, height) > kLongestSide) return Fault::TooLarge;
  if (version != 1 || channels == 0 || channels > kMostChannels) return Fault::Damaged;
  const ByteSpan palette = in.section(), resources = in.section(), layers = in.section();
  if (in.failed()) return Fault::Damaged;
  return Sections{version, channels, int(width), int(height), depth,
                  mode,    palette,  resources,  layers,      in.bytes(in.left())};
}

ByteSpan findResource(ByteSpan resources, int wanted) {
  for (BigEndianReader in(resources); in.left() > 0;) {
    in.skip(4);
    const int id = in.u16();
    in.skip(in.u8() | 1);  // its name, padded to an even length
    const ByteSpan data = in.section();
    if (id == wanted) return data;
    if (data.size() % 2 && in.left() > 0) in.skip(1);
  }
  return {};
}

ByteSpan colorProfileIn(ByteSpan resources) { return findResource(resources, 1039); }

// Some programs save time and space by leaving it blank.
bool isMergedReal(ByteSpan resources) {
  BigEndianReader in(findResource(resources, 1057));
  in.skip(4);  // a version
  return in.left() == 0 || in.u8() != 0;
}

// The number of layers is below zero then. Those of more than 8 bits lie in a block of their own.
bool isMergedTransparent(ByteSpan layers) {
  BigEndianReader in(layers);
  if (BigEndianReader(in.section()).i16() < 0) return true;
  in.section();  // a mask of an early version
  while (in.left() >= 12) {
    in.skip(4);
    const std::string_view key = in.text(4);
    const ByteSpan data = in.section();
    if (key == "Mtrn" || key == "Mt16" || key == "Mt32") return true;
    if ((key == "Lr16" || key == "Lr32") && BigEndianReader(data).i16() < 0) return true;
    in.skip(std::min<std::size_t>(-data.size() % 4, in.left()));
  }
  return false;
}

std::uint64_t sumOf(ByteSpan rowLengths) {
  std::uint64_t sum = 0;
  for (BigEndianReader rows(rowLengths); rows.left() > 0;) sum += rows.u16();
  return sum;
}

int colorsOf(Merged::Mode mode) {
  switch (mode) {
    case Merged::Mode::Bitmap:
    case Merged::Mode::Grey:
    case Merged::Mode::Indexed:
    case Merged::Mode::Duotone:
      return 1;
    case Merged::Mode::Rgb:
    case Merged::Mode::Lab:
      return 3;
    case Merged::Mode::Inks:
      return 4;
  }
  return 0;
}

}  // namespace

std::variant<File, Fault> parse(ByteSpan bytes) {
  const auto found = sectionsOf(bytes);
  if (const Fault* fault = std::get_if<Fault>(&found)) return *fault;
  const Sections& sections = std::get<Sections>(found);
  const bool isGrey = sections.mode == kGreyMode;
  if (sections.depth != 8 || (!isGrey && sections.mode != kRgbMode)) return Fault::ForeignLayers;
  if (std::int64_t(sections.width) * sections.height > kMostCanvasPixels) return Fault::TooLarge;
  File file{sections.width, sections.height, isGrey, colorProfileIn(sections.resources)};
  if (const auto fault = readLayers(sections.layers, isGrey ? 1 : 3, file)) return *fault;
  if (file.records.empty()) return Fault::NoLayers;
  return file;
}

// One compression for all channels, and the lengths of all their rows in front.
std::optional<Merged> parseMerged(ByteSpan bytes) {
  const auto found = sectionsOf(bytes);
  const Sections* sections = std::get_if<Sections>(&found);
  if (!sections || !isMergedReal(sections->resources)) return {};
  Merged merged{Merged::Mode(sections->mode), sections->width, sections->height, sections->depth};
  merged.palette = sections->palette;
  merged.colorProfile = colorProfileIn(sections->resources);
  const int colors = colorsOf(merged.mode);
  const bool isDepthKnown = merged.mode == Merged::Mode::Bitmap
                                ? merged.depth == 1
                                : merged.depth == 8 || merged.depth == 16 || merged.depth == 32;
  if (colors == 0 || !isDepthKnown || sections->channels < colors) return {};
  merged.isTransparent = sections->channels > colors && isMergedTransparent(sections->layers);

  BigEndianReader in(sections->merged);
  const int compression = in.u16();
  if (compression > int(Compression::PackBits)) return {};
  const bool isPacked = compression == int(Compression::PackBits);
  const Box box{0, 0, int((std::int64_t(merged.width) * merged.depth + 7) / 8), merged.height};
  const std::uint64_t tableLength = isPacked ? 2 * std::uint64_t(box.height) : 0;
  const int wanted = colors + merged.isTransparent;
  const ByteSpan wantedTables = BigEndianReader(in).bytes(tableLength * std::uint64_t(wanted));
  const bool areOthersMissing = in.left() == wantedTables.size() + sumOf(wantedTables);  // though they are counted
  BigEndianReader tables(in.bytes(tableLength * std::uint64_t(areOthersMissing ? wanted : sections->channels)));
  for (int i = 0; i < wanted; ++i) {
    const ByteSpan rowLengths = tables.bytes(tableLength);
    const std::uint64_t length = isPacked ? sumOf(rowLengths) : std::uint64_t(box.area());
    merged.channels.push_back({box, Compression(compression), rowLengths, in.bytes(length)});
  }
  return in.failed() ? std::nullopt : std::optional(merged);
}

}  // namespace psd
