#include "document/formats/psd_reader.h"

#include <algorithm>
#include <utility>

#include "document/formats/psd_rows.h"

namespace psd {
namespace {

using Layers = std::vector<Layer>;

constexpr std::size_t kDeepestGroups = 100;
constexpr int kDeepestMerge = 8;  // each takes a canvas of its own

// A group, or a layer with those that are clipped to it, from the top down.
struct Node {
  const Record* record = nullptr;
  std::vector<Node> children;
};

bool isNormal(const Layer& layer) { return layer.blendKey == "norm" || layer.blendKey == "diss"; }

// Darker colour, lighter colour, subtract, divide.
bool isForeignBlendMode(std::string_view key) {
  return key == "dkCl" || key == "lgCl" || key == "fsub" || key == "fdiv";
}

bool areAllNormal(const std::vector<const Layer*>& layers) {
  return std::ranges::all_of(layers, [](const Layer* layer) { return isNormal(*layer); });
}

std::vector<const Layer*> visibleOf(const Layers& layers) {
  std::vector<const Layer*> visible;
  for (const Layer& layer : layers)
    if (layer.visible) visible.push_back(&layer);
  return visible;
}

// More than at its edges.
bool isSoft(const std::optional<Plane>& plane) {
  constexpr std::int64_t kMostAtEdges = 10;  // one pixel in so many
  std::int64_t painted = 0, soft = 0;
  const auto count = [&](int, ByteSpan row) {
    for (const std::uint8_t value : row) painted += value > 0, soft += value > 0 && value < 255;
  };
  return plane && forEachRow(*plane, count) && soft * kMostAtEdges > painted;
}

void addMasks(Layer& to, const std::vector<Mask>& masks) {
  to.masks.insert(to.masks.end(), masks.begin(), masks.end());
}

// Hidden layers stay layers of their own.
Layers mergeVisible(Layers layers, Layer into) {
  Layers result;
  for (Layer& layer : layers) (layer.visible ? into.merged : result).push_back(std::move(layer));
  result.push_back(std::move(into));
  return result;
}

class Flattening {
 public:
  bool isForeign = false;

  Layers layersOf(const std::vector<Node>& siblings) {
    Layers layers;
    for (std::size_t i = 0, above; i < siblings.size(); i = above) {
      const Record& base = *siblings[i].record;
      Layers contents = contentsOf(siblings[i]), clipped;
      hiddenAround_ += !base.visible;
      for (above = i + 1; above < siblings.size() && siblings[above].record->clipped; ++above)
        append(clipped, withSettings(*siblings[above].record, contentsOf(siblings[above])));
      hiddenAround_ -= !base.visible;
      append(layers, withClipped(base, std::move(contents), std::move(clipped)));
    }
    return layers;
  }

 private:
  static void append(Layers& to, Layers layers) { std::ranges::move(layers, std::back_inserter(to)); }

  void refuse() { isForeign = isForeign || hiddenAround_ == 0; }

  // Without what its record says of how it is shown.
  Layers contentsOf(const Node& node) {
    const Record& record = *node.record;
    Layers contents;
    hiddenAround_ += !record.visible;
    if (record.isForeign || record.kind == Record::Kind::Adjustment) refuse();
    if (record.kind == Record::Kind::Pixels)
      contents = {{.transparencyProtected = record.transparencyProtected, .source = record}};
    if (record.kind == Record::Kind::Group) contents = layersOf(node.children);
    hiddenAround_ -= !record.visible;
    return contents;
  }

  // What a group does to its layers as one, each of them gets where that looks the same.
  Layers withSettings(const Record& record, Layers contents) {
    const auto visible = visibleOf(contents);
    const bool passesThrough = record.blendKey == "pass", isPlain = record.opacity == 1 && record.masks.empty();
    const bool isOneLayer = visible.size() <= 1;
    const bool isNormalGroup = isPlain && record.blendKey == "norm";
    if (!isOneLayer && record.visible && !(isPlain && passesThrough) && !(isNormalGroup && areAllNormal(visible))) {
      Layer merged = asOne(record, visible);
      merged.mayStayApart = isNormalGroup;
      return mergeVisible(std::move(contents), std::move(merged));
    }
    for (Layer& layer : contents) {
      if (isOneLayer && !passesThrough && layer.visible) layer.blendKey = record.blendKey;  // it is alone in there
      layer.visible = layer.visible && record.visible;
      layer.opacity *= record.opacity;
      addMasks(layer, record.masks);
    }
    return contents;
  }

  Layer asOne(const Record& record, const std::vector<const Layer*>& visible) {
    const bool passesThrough = record.blendKey == "pass";
    if (passesThrough && !areAllNormal(visible)) refuse();
    Layer merged{.blendKey = passesThrough ? "norm" : record.blendKey, .opacity = record.opacity};
    addMasks(merged, record.masks);
    return merged;
  }

  // Clipped layers blend with their base alone, and all of them as the base does with what lies below.
  Layers withClipped(const Record& base, Layers contents, Layers clipped) {
    if (clipped.empty()) return withSettings(base, std::move(contents));
    const bool isPicture = base.kind == Record::Kind::Pixels;
    const bool isSolid = base.blendKey == "norm" && base.opacity == 1 && !isSoft(base.alpha) &&
                         std::ranges::none_of(base.masks, [](const Mask& mask) {
                           return isSoft(mask.plane);
                         });  // its edges may be smooth
    const bool isSameOneByOne = isPicture && (isSolid || !base.blendsClippedAsGroup);
    if (!base.visible || visibleOf(clipped).empty() || isSameOneByOne) {
      for (Layer& layer : clipped) {
        layer.visible = layer.visible && base.visible;
        if (isPicture && base.alpha) layer.masks.push_back({*base.alpha, 0});
        addMasks(layer, base.masks);
      }
      contents = withSettings(base, std::move(contents));
      append(contents, std::move(clipped));
      return contents;
    }
    Layer merged = asOne(base, visibleOf(contents));
    Layer shape{.masks = std::exchange(merged.masks, {})};
    merged.mergesIntoFirstOnly = true;
    Layers parts = mergeVisible(std::move(contents), std::move(shape));
    append(parts, std::move(clipped));
    return mergeVisible(std::move(parts), std::move(merged));
  }

  int hiddenAround_ = 0;
};

std::optional<Fault> whyNotShown(const Layers& layers, int depth = 0) {
  if (depth > kDeepestMerge) return Fault::TooLarge;
  for (const Layer& layer : layers) {
    if (!layer.visible) continue;
    if (isForeignBlendMode(layer.blendKey)) return Fault::ForeignLayers;
    if (const auto fault = whyNotShown(layer.merged, depth + 1)) return fault;
  }
  return {};
}

std::int64_t pixelsIn(const File& file) {
  const std::int64_t canvas = std::int64_t(file.width) * file.height;
  std::int64_t pixels = 0;
  for (const Record& record : file.records) {
    if (record.kind == Record::Kind::Pixels) pixels += std::max(canvas, record.box.area());
    for (const Mask& mask : record.masks) pixels += std::max(canvas, mask.plane.box.area()) / 4;
  }
  return pixels;
}

std::int64_t pixelsToDecode(const Layers& layers, std::int64_t canvas) {
  std::int64_t pixels = 0;
  for (const Layer& layer : layers) {
    pixels += std::max(canvas, layer.source.box.area()) + pixelsToDecode(layer.merged, canvas);
    for (const Mask& mask : layer.masks) pixels += std::max(canvas, mask.plane.box.area()) / 4;
  }
  return pixels;
}

class Canvas {
 public:
  Canvas(const Document& document, std::span<std::uint8_t> rgba)
      : width_(document.width), height_(document.height), rgba_(rgba) {}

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
        const int painted = isInside ? row[std::size_t(x - box.left)] : mask.outside;
        const int value = 255 - ((255 - painted) * mask.density + 127) / 255;
        pixels[4 * x + 3] = std::uint8_t((pixels[4 * x + 3] * value + 127) / 255);
      }
    };
    for (int y = 0; y < height_; ++y)
      if (y < box.top || y >= box.top + box.height) maskRow(y, {});
    return forEachRow(mask.plane, maskRow);
  }

 private:
  std::uint8_t* rowAt(int y) { return rgba_.data() + std::size_t(y) * std::size_t(width_) * 4; }

  int width_, height_;
  std::span<std::uint8_t> rgba_;
};

}  // namespace

std::variant<Document, Fault> read(ByteSpan bytes) {
  const auto parsed = parse(bytes);
  if (const Fault* fault = std::get_if<Fault>(&parsed)) return *fault;
  const File& file = std::get<File>(parsed);

  if (pixelsIn(file) > kMostPixels) return Fault::TooLarge;

  std::vector<std::vector<Node>> groups(1);  // those that are open
  for (const Record& record : file.records) {
    if (record.kind == Record::Kind::EndOfGroup) {
      groups.emplace_back();
      if (groups.size() > kDeepestGroups) return Fault::TooLarge;
      continue;
    }
    Node node{&record};
    if (record.kind == Record::Kind::Group && groups.size() > 1) {
      node.children = std::move(groups.back());
      groups.pop_back();
    }
    groups.back().push_back(std::move(node));
  }
  for (; groups.size() > 1; groups.pop_back()) std::ranges::move(groups.back(), std::back_inserter(groups.end()[-2]));

  Flattening flattening;
  Document document{file.width, file.height, file.isGrey, file.colorProfile, flattening.layersOf(groups[0])};
  if (flattening.isForeign || document.layers.empty()) return Fault::ForeignLayers;
  if (const auto fault = whyNotShown(document.layers)) return *fault;
  if (pixelsToDecode(document) > kMostPixels) return Fault::TooLarge;
  return document;
}

// A few bytes can ask for any amount.
std::int64_t pixelsToDecode(const Document& document) {
  const std::int64_t canvas = std::int64_t(document.width) * document.height;
  return canvas + pixelsToDecode(document.layers, canvas);  // with the background
}

bool arePixelsWhole(const Layer& layer) {
  const auto isWhole = [](const auto& plane) { return !plane || forEachRow(*plane, [](int, ByteSpan) {}); };
  const Record& record = layer.source;
  return std::ranges::all_of(record.colors, isWhole) && isWhole(record.alpha) &&
         std::ranges::all_of(layer.masks, [&](const Mask& mask) { return isWhole(&mask.plane); }) &&
         std::ranges::all_of(layer.merged, arePixelsWhole);
}

bool readPixels(const Document& document, const Layer& layer, std::span<std::uint8_t> rgba) {
  const Record& record = layer.source;
  if (record.box.area() == 0) return true;
  Canvas canvas(document, rgba);
  for (int component = 0; component < 3; ++component)
    if (!canvas.copy(*record.colors[document.isGrey ? 0 : component], component)) return false;
  if (!record.alpha)
    canvas.makeOpaque(record.box);
  else if (!canvas.copy(*record.alpha, 3))
    return false;
  return applyMasks(document, layer.masks, rgba);
}

bool applyMasks(const Document& document, const std::vector<Mask>& masks, std::span<std::uint8_t> rgba) {
  return std::ranges::all_of(
      masks, [&](const Mask& mask) { return !mask.path.empty() || Canvas(document, rgba).apply(mask); });
}

}  // namespace psd
