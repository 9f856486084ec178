#include "document/formats/swatches.h"

#include <algorithm>
#include <fstream>
#include <iostream>
#include <optional>

namespace {

constexpr int kColorEntry = 1;
constexpr std::size_t kLongestFile = 1 << 22;

ByteBuffer colorEntry(const Swatch& color, const std::string& name) {
  ByteBuffer entry;
  appendValue(entry, name.size(), 2);
  for (const char letter : name) appendValue(entry, std::uint8_t(letter), 2);
  appendText(entry, "RGB ");
  for (const int component : color) appendValue(entry, std::bit_cast<std::uint32_t>(float(component) / 255), 4);
  appendValue(entry, 0, 2);  // a global colour
  return entry;
}

float fraction(BigEndianReader& in) {
  const float value = in.f32();
  return value > 0 ? std::min(value, 1.f) : 0;  // not a number reads as 0, too
}

std::optional<Swatch> readColor(ByteSpan entry) {
  BigEndianReader in(entry);
  in.skip(2 * in.u16());  // the name
  const std::string_view model = in.text(4);
  if (model != "RGB " && model != "CMYK") return {};
  std::array components{fraction(in), fraction(in), fraction(in)};
  if (model == "CMYK") {
    const float black = fraction(in);
    for (float& ink : components) ink = (1 - ink) * (1 - black);
  }
  return Swatch{int(components[0] * 255), int(components[1] * 255), int(components[2] * 255)};
}

}  // namespace

ASEWriter& ASEWriter::writeColors(const std::vector<Swatch>& colors) {
  data.clear();
  appendText(data, "ASEF");
  appendValue(data, 1, 2);  // version 1.0
  appendValue(data, 0, 2);
  appendValue(data, colors.size(), 4);
  for (std::size_t i = 0; i < colors.size(); ++i) {
    const ByteBuffer entry = colorEntry(colors[i], "Color " + std::to_string(i));
    appendValue(data, kColorEntry, 2);
    appendValue(data, entry.size(), 4);
    appendBytes(data, entry);
  }
  return *this;
}

ASEReader& ASEReader::readASEFile(const std::string& path) {
  ByteBuffer data(kLongestFile);
  std::ifstream file(path, std::ios::binary);
  file.read(reinterpret_cast<char*>(data.data()), std::streamsize(data.size()));
  return readASEData(ByteSpan(data).first(std::size_t(file.gcount())));
}

ASEReader& ASEReader::readASEData(ByteSpan data) {
  colors.clear();
  BigEndianReader in(data);
  if (in.text(4) != "ASEF") {
    std::clog << "Not a ASE file\n";
    return *this;
  }
  in.skip(4);  // the version
  for (std::uint32_t blocks = in.u32(); blocks > 0 && !in.failed(); --blocks) {
    const int type = in.u16();
    const ByteSpan content = in.section();
    if (type != kColorEntry) continue;
    if (const auto color = readColor(content)) colors.push_back(*color);
  }
  return *this;
}

std::string ASEReader::description() const {
  std::string text = "<array>\n";
  for (const Swatch& color : colors) {
    text += "\t<array>\n";
    for (const int component : color) text += "\t\t<integer>" + std::to_string(component) + "</integer>\n";
    text += "\t</array>\n";
  }
  return text + "</array>";
}
