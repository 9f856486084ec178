#include "engine/brush/dab_texture.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/brush/preset.h"

namespace engine {
namespace {

constexpr std::string_view kProcedural = "brushDab:";
constexpr int kWidestDab = 512;  // pixels
constexpr int kWidestBlur = 64;

struct SharedDisc {
  std::weak_ptr<const Texture> texture;
  int used = 0;
};

}  // namespace

void LoadDabPictures(DabPictures& dab, const std::string& name, float width, float contentScale) {
  if (!name.starts_with(kProcedural)) {
    if (dab.name == name) return;
    dab = {name, {}, 1, 1};
    for (std::size_t start = 0; start <= name.size();) {
      const std::size_t end = std::min(name.find(':', start), name.size());
      const std::string file = name.substr(start, end - start);
      start = end + 1;
      const Mipmaps mipmaps = file.ends_with("mipmap0.png") ? Mipmaps::Yes : Mipmaps::No;
      if (file.empty()) continue;
      if (auto texture = Texture::Load(file, Wrap::Clamp, mipmaps)) dab.textures.push_back(texture);
    }
    return;
  }

  const int scale = std::max(1, static_cast<int>(contentScale));
  const int diameter = static_cast<int>(std::ceil(std::clamp<float>(width, 1, kWidestDab / scale)));
  const std::string_view given = std::string_view(name).substr(kProcedural.size());
  const float blur = given.empty() ? 1 : std::clamp<float>(ReadFloat(given), 0, kWidestBlur / scale);
  const std::string key = std::string(kProcedural) + std::to_string(diameter) + ":" + std::to_string(blur);
  if (dab.name == key) return;

  static std::map<std::string, SharedDisc> discs;
  SharedDisc& disc = discs[key + "@" + std::to_string(scale)];
  TexturePtr texture = disc.texture.lock();
  if (!texture) {
    const DabImage made = MakeDabImage(diameter * scale, blur * scale);
    texture = Texture::Create(made.image, Wrap::Clamp, Mipmaps::Yes);
    disc = {texture, made.used};
  }
  const float side = texture->width();
  const float filled = std::min(1.0f, (disc.used + 1) / side);  // smoothing reaches half a pixel further
  dab = {key, {texture}, side / (diameter * scale), filled};
}

// Blurs what lies outside the disc, first along the rows, then along the columns. Where the blur can't reach the rim,
// the result is known beforehand.
DabImage MakeDabImage(int diameter, float sigma) {
  const int reach = static_cast<int>(std::ceil(2 * sigma));
  std::vector<float> kernel(2 * reach + 1, 1);
  if (reach > 0) {
    float sum = 0;
    for (int i = -reach; i <= reach; ++i) sum += kernel[i + reach] = std::exp(-i * i / (2 * sigma * sigma));
    for (float& weight : kernel) weight /= sum;
  }

  const float r = diameter / 2.0f;
  const int n = (static_cast<int>(std::ceil(r)) + std::max(reach, 1) + 1) * 2;
  const float centre = (n - 1) / 2.0f;
  const auto distance = [&](int column, int row) { return std::hypot(column - centre, row - centre); };
  std::vector<float> outside(static_cast<std::size_t>(n) * n), blurred = outside;
  for (int row = 0; row < n; ++row)
    for (int column = 0; column < n; ++column)
      outside[row * n + column] = std::clamp(distance(column, row) - r, 0.0f, 1.0f);

  const auto blur = [&](const std::vector<float>& from, std::vector<float>& to, int step, bool isColumn) {
    for (int row = 0; row < n; ++row)
      for (int column = 0; column < n; ++column) {
        const int at = isColumn ? row : column, cell = row * n + column;
        const float d = distance(column, row);
        float sum = d > r + reach + 1 ? 1 : 0;
        if (std::abs(d - r) <= reach + 1)
          for (int k = -reach; k <= reach; ++k)
            sum += kernel[k + reach] * (at + k >= 0 && at + k < n ? from[cell + k * step] : 1);
        to[cell] = sum;
      }
  };
  blur(outside, blurred, 1, false);
  blur(blurred, outside, n, true);

  int side = 64;
  while (side < n) side *= 2;
  DabImage dab{{side, side, 1, std::vector<std::uint8_t>(static_cast<std::size_t>(side) * side)}};
  const int offset = (side - n) / 2;
  for (int row = 0; row < n; ++row)
    for (int column = 0; column < n; ++column)
      dab.image.pixels[(row + offset) * side + column + offset] =
          static_cast<std::uint8_t>(std::clamp<long>(255 - std::lround(255 * outside[row * n + column]), 0, 255));
  const auto middle = dab.image.pixels.begin() + static_cast<std::ptrdiff_t>(side / 2) * side;
  dab.used = static_cast<int>(std::count_if(middle, middle + side, [](std::uint8_t alpha) { return alpha > 0; }));
  return dab;
}

}  // namespace engine
