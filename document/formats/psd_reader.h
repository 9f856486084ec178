#pragma once
// A Photoshop document as the plain stack of layers that a drawing is. Groups, masks and clipping have no place there,
// so what they do goes into each layer's settings and pixels. Where that would look different, because a group fades or
// blends as one, its layers are merged. For what can't be shown even so the file brings a merged picture.

#include "document/formats/psd_file.h"

namespace psd {

struct Layer {
  std::string_view blendKey = "norm";
  double opacity = 1;
  bool visible = true, transparencyProtected = false;
  std::vector<Mask> masks;  // its own, its groups', and the shape that it is clipped to

  Record source;                     // its pixels
  std::vector<Layer> merged;         // or what becomes one picture, bottom first
  bool mergesIntoFirstOnly = false;  // the others show only where the first one is painted
  bool mayStayApart = false;         // it depends on what is below whether that would look different
};

struct Document {
  int width = 0, height = 0;
  bool isGrey = false;
  ByteSpan colorProfile;
  std::vector<Layer> layers;  // bottom first
};

// The document points into the bytes.
std::variant<Document, Fault> read(ByteSpan bytes);

std::int64_t pixelsToDecode(const Document& document);  // of all layers
[[nodiscard]] bool arePixelsWhole(const Layer& layer);  // unpacks every row once, and keeps none

// Of a layer with pixels of its own, into transparent ones: RGBA of the canvas's size, not premultiplied, first row on
// top. Masks count, but for paths. False: the file is damaged.
[[nodiscard]] bool readPixels(const Document& document, const Layer& layer, std::span<std::uint8_t> rgba);
[[nodiscard]] bool applyMasks(const Document& document, const std::vector<Mask>& masks, std::span<std::uint8_t> rgba);

}  // namespace psd
