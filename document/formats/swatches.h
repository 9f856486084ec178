#pragma once
// Palettes in the swatch exchange layout, "ASEF".

#include <array>
#include <iosfwd>
#include <string>

#include "document/formats/big_endian.h"

using Swatch = std::array<int, 3>;  // red, green, blue: 0 to 255

struct ASEWriter {
  ASEWriter& writeColors(const std::vector<Swatch>& colors);
  ByteBuffer data;
};

// Reads RGB and CMYK colours, and passes over other models and groups. Of a file that is cut off, the whole entries.
class ASEReader {
 public:
  ASEReader& readASEFile(const std::string& path);
  ASEReader& readASEData(ByteSpan data);
  std::string description() const;  // the colours as they stand in a property list
  std::vector<Swatch> colors;
  std::ostream* log = nullptr;  // hears of each block

 private:
  void readDataBlock(int type, ByteSpan content);
  template <class... Parts>
  void note(const Parts&... parts) const;
};
