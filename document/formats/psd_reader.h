#pragma once
// A Photoshop document as the plain stack of layers that a drawing is. Groups, masks and clipping have no place there,
// so what they do goes into each layer's settings and pixels; what can't be put there is refused.

#include "document/formats/psd_file.h"

namespace psd {

struct Layer {
  std::string_view blendKey;
  double opacity = 1;
  bool visible = true, alphaLocked = false;

  Record source;
  std::vector<Mask> masks;  // its own, its groups', and the shape that it is clipped to
};

struct Document {
  int width = 0, height = 0;
  bool isGrey = false;
  std::vector<Layer> layers;  // bottom first
};

// The document points into the bytes.
std::variant<Document, Fault> read(ByteSpan bytes);

// RGBA of the canvas's size, not premultiplied, first row on top. None: the file is damaged.
std::optional<ByteBuffer> pixelsOf(const Document& document, const Layer& layer);

}  // namespace psd
