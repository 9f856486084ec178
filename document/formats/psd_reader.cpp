#include "document/formats/psd_reader.h"

#include <algorithm>

#include "document/formats/psd_rows.h"

namespace psd {
namespace {

bool blendsNormally(std::string_view key) { return key == "norm" || key == "pass"; }

// Darker colour, lighter colour, subtract, divide.
bool isForeignBlendMode(std::string_view key) {
  return key == "dkCl" || key == "lgCl" || key == "fsub" || key == "fdiv";
}

// The layer or group as it shows through what it lies in.
Layer inside(const Layer& group, const Record& record) {
  Layer layer{.blendKey = blendsNormally(record.blendKey) ? group.blendKey : record.blendKey,
              .opacity = record.opacity * group.opacity,
              .visible = record.visible && group.visible,
              .alphaLocked = record.alphaLocked,
              .source = record,
              .masks = group.masks};
  if (record.mask) layer.masks.push_back(*record.mask);
  return layer;
}

void clipTo(const Record& base, Layer& layer) {
  layer.visible = layer.visible && base.visible;
  layer.opacity *= base.opacity;
  if (base.alpha) layer.masks.push_back({*base.alpha, 0});
  if (base.mask) layer.masks.push_back(*base.mask);
}

// Clipped layers lie right above their base.
const Record* baseOf(const std::vector<Record>& records, std::size_t clipped) {
  while (clipped > 0 && records[clipped].clipped && records[clipped].kind != Record::Kind::Group) --clipped;
  return &records[clipped];
}

std::optional<Fault> whyNotShown(const Layer& layer) {
  if (!layer.visible) return {};
  if (layer.source.kind == Record::Kind::Adjustment) return Fault::Adjustments;
  if (layer.source.hasEffects) return Fault::Effects;
  if (isForeignBlendMode(layer.blendKey)) return Fault::BlendMode;
  return {};
}

// How much has to be unpacked and kept: a few bytes can ask for any amount.
std::int64_t pixelsToDecode(const Document& document) {
  const std::int64_t canvas = std::int64_t(document.width) * document.height;
  std::int64_t pixels = canvas;  // the background
  for (const Layer& layer : document.layers) {
    pixels += std::max(canvas, layer.source.box.area());
    for (const Mask& mask : layer.masks) pixels += std::max(canvas, mask.plane.box.area()) / 4;
  }
  return pixels;
}

class Canvas {
 public:
  Canvas(int width, int height) : width_(width), height_(height), rgba_(std::size_t(width) * std::size_t(height) * 4) {}

  bool copy(const Plane& plane, int component) {
    return forEachRow(plane, [&](int y, ByteSpan row) {
      if (y < 0 || y >= height_) return;
      const int left = plane.box.left, end = std::min(width_, left + plane.box.width);
      std::uint8_t* pixels = rowAt(y);
      const std::uint8_t* values = row.data();
      for (int x = std::max(0, left); x < end; ++x) pixels[4 * x + component] = values[x - left];
    });
  }

  void makeOpaque(const Box& box) {
    for (int y = std::max(0, box.top); y < std::min(height_, box.top + box.height); ++y)
      for (int x = std::max(0, box.left); x < std::min(width_, box.left + box.width); ++x) rowAt(y)[4 * x + 3] = 255;
  }

  bool apply(const Mask& mask) {
    const Box& box = mask.plane.box;
    const auto maskRow = [&](int y, ByteSpan row) {
      if (y < 0 || y >= height_) return;
      std::uint8_t* pixels = rowAt(y);
      for (int x = 0; x < width_; ++x) {
        const bool isInside = x >= box.left && x - box.left < int(row.size());
        const int value = isInside ? row[std::size_t(x - box.left)] : mask.outside;
        pixels[4 * x + 3] = std::uint8_t((pixels[4 * x + 3] * value + 127) / 255);
      }
    };
    for (int y = 0; y < height_; ++y)
      if (y < box.top || y >= box.top + box.height) maskRow(y, {});
    return forEachRow(mask.plane, maskRow);
  }

  ByteBuffer take() { return std::move(rgba_); }

 private:
  std::uint8_t* rowAt(int y) { return rgba_.data() + std::size_t(y) * std::size_t(width_) * 4; }

  int width_, height_;
  ByteBuffer rgba_;
};

}  // namespace

std::variant<Document, Fault> read(ByteSpan bytes) {
  const auto parsed = parse(bytes);
  if (const Fault* fault = std::get_if<Fault>(&parsed)) return *fault;
  const File& file = std::get<File>(parsed);
  Document document{file.width, file.height, file.isGrey};

  // From the top down a group's record comes before its layers.
  std::vector<Layer> groups{{.blendKey = "norm"}};
  for (std::size_t i = file.records.size(); i-- > 0;) {
    const Record& record = file.records[i];
    if (record.kind == Record::Kind::EndOfGroup) {
      if (groups.size() > 1) groups.pop_back();
      continue;
    }
    Layer layer = inside(groups.back(), record);
    if (record.clipped) {
      const Record* base = baseOf(file.records, i);
      if (base->kind == Record::Kind::Group && layer.visible) return Fault::Effects;  // its shape is no one picture
      if (base != &record && base->kind == Record::Kind::Pixels) clipTo(*base, layer);
    }
    if (const auto fault = whyNotShown(layer)) return *fault;
    if (record.kind == Record::Kind::Group) groups.push_back(layer);
    if (record.kind == Record::Kind::Pixels) document.layers.push_back(layer);
  }
  std::ranges::reverse(document.layers);
  if (document.layers.empty()) return Fault::Adjustments;
  if (pixelsToDecode(document) > kMostPixels) return Fault::TooLarge;
  return document;
}

std::optional<ByteBuffer> pixelsOf(const Document& document, const Layer& layer) {
  const Record& record = layer.source;
  Canvas canvas(document.width, document.height);
  if (record.box.area() == 0) return canvas.take();
  for (int component = 0; component < 3; ++component)
    if (!canvas.copy(*record.colors[document.isGrey ? 0 : component], component)) return {};
  if (!record.alpha)
    canvas.makeOpaque(record.box);
  else if (!canvas.copy(*record.alpha, 3))
    return {};
  for (const Mask& mask : layer.masks)
    if (!canvas.apply(mask)) return {};
  return canvas.take();
}

}  // namespace psd
