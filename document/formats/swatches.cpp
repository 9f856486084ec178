#include "document/formats/swatches.h"

#include <algorithm>
#include <fstream>
#include <iomanip>
#include <iostream>
#include <optional>

namespace {

constexpr int kColorEntry = 1;
constexpr std::size_t kLongestFile = 1 << 22;

void writeDataBlock(ByteBuffer& to, const Swatch& color, const std::string& name) {
  ByteBuffer entry;
  appendValue(entry, name.size(), 2);
  for (const char letter : name) appendValue(entry, std::uint8_t(letter), 2);
  appendText(entry, "RGB ");
  for (const int component : color) appendValue(entry, std::bit_cast<std::uint32_t>(float(component) / 255), 4);
  appendValue(entry, 0, 2);  // a global colour
  appendValue(to, kColorEntry, 2);
  appendValue(to, entry.size(), 4);
  appendBytes(to, entry);
}

float fraction(BigEndianReader& in) {
  const float value = in.f32();
  return value > 0 ? std::min(value, 1.f) : 0;  // not a number reads as 0, too
}

std::string readDataString(BigEndianReader& in, int length) {
  std::string text;
  while (length-- > 0 && !in.failed()) text += char(in.u16());  // the low byte of each unit
  return text;
}

std::optional<Swatch> readDataColor(BigEndianReader& in, std::string_view model) {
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
  for (std::size_t i = 0; i < colors.size(); ++i) writeDataBlock(data, colors[i], "Color " + std::to_string(i));
  return *this;
}

template <class... Parts>
void ASEReader::note(const Parts&... parts) const {
  if (log) (*log << ... << parts) << '\n';
}

void ASEReader::readDataBlock(int type, ByteSpan content) {
  note("Block Type: ", std::hex, std::setw(4), std::setfill('0'), type, std::dec);
  note("Block Length: ", content.size());
  if (type != kColorEntry) return note("Skip...");
  BigEndianReader in(content);
  const int length = in.u16();
  note("Name Length: ", length);
  note("Name: ", readDataString(in, length));
  const std::string_view model = in.text(4);
  note("Color Model: ", model);
  if (const auto color = readDataColor(in, model))
    colors.push_back(*color);
  else
    note("Unimplemented color model");
  note("Color Type: ", in.u16());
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
  const int major = in.u16(), minor = in.u16();
  std::uint32_t blocks = in.u32();
  note("ASE Version: ", major, '.', minor);
  note("Blocks Count: ", blocks);
  note("Reading color information...");
  for (; blocks > 0 && !in.failed(); --blocks) {
    const int type = in.u16();
    readDataBlock(type, in.section());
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
