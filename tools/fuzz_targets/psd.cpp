// sources: psd_file psd_reader psd_rows pack_bits

#include "document/formats/psd_reader.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  constexpr std::int64_t kMostPixels = 1 << 16;  // large canvases take the same ways, only slower
  const auto read = psd::read({data, size});
  const auto* document = std::get_if<psd::Document>(&read);
  if (!document || std::int64_t(document->width) * document->height > kMostPixels) return 0;
  for (const psd::Layer& layer : document->layers) psd::pixelsOf(*document, layer);
  return 0;
}
