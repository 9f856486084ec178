// sources: psd_file psd_reader psd_rows pack_bits

#include <cstdlib>
#include <tuple>

#include "document/formats/psd_reader.h"
#include "document/formats/psd_rows.h"

// Whether all of a layer can be unpacked.
static bool unpack(const psd::Document& document, const psd::Layer& layer) {
  bool isWhole = true;
  for (const psd::Layer& part : layer.merged) isWhole = unpack(document, part) && isWhole;
  ByteBuffer pixels(std::size_t(document.width) * std::size_t(document.height) * 4);
  return psd::readPixels(document, layer, pixels) && psd::applyMasks(document, layer.masks, pixels) && isWhole;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  constexpr std::int64_t kMostPixels = 1 << 16;  // large canvases take the same ways, only slower
  if (const auto merged = psd::parseMerged({data, size}))
    for (const psd::Plane& channel : merged->channels)
      if (channel.box.area() <= kMostPixels) std::ignore = psd::forEachRow(channel, [](int, ByteSpan) {});
  const auto read = psd::read({data, size});
  const auto* document = std::get_if<psd::Document>(&read);
  if (!document || psd::pixelsToDecode(*document) > kMostPixels) return 0;
  for (const psd::Layer& layer : document->layers)
    if (psd::arePixelsWhole(layer) && !unpack(*document, layer)) std::abort();
  return 0;
}
