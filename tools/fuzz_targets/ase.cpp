// sources: swatches

#include <cstdlib>

#include "document/formats/swatches.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::vector<Swatch> colors = ASEReader().readASEData({data, size}).colors;
  if (ASEReader().readASEData(ASEWriter().writeColors(colors).data).colors != colors) std::abort();
  return 0;
}
