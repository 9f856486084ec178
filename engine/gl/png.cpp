#include "engine/gl/png.h"

#include <png.h>
#include <zlib.h>

#include <array>
#include <cstring>
#include <string_view>

namespace engine {

namespace {

// c * alpha / 255, correctly rounded, without a division.
std::uint8_t Premultiplied(int c, int alpha) {
  const int t = c * alpha + 128;
  return std::uint8_t((t + t / 256) / 256);
}

// A colour brighter than its alpha can't be told straight: it becomes as bright as it can be.
std::uint8_t Straight(int c, int alpha) {
  return alpha == 0 ? 0 : std::uint8_t(std::min((c * 255 + alpha / 2) / alpha, 255));
}

void Append32(std::vector<std::uint8_t>& out, std::uint32_t value) {
  for (int shift = 24; shift >= 0; shift -= 8) out.push_back(std::uint8_t(value >> shift));
}

// A chunk is its length, its name, its data and the checksum of both. The data are already in `out`, behind eight bytes
// that were left free for length and name.
void FinishChunk(std::vector<std::uint8_t>& out, std::size_t start, std::string_view name) {
  const std::uint32_t length = std::uint32_t(out.size() - start - 8);
  for (int i = 0; i < 4; ++i) out[start + i] = std::uint8_t(length >> (24 - 8 * i));
  std::memcpy(&out[start + 4], name.data(), 4);
  Append32(out, std::uint32_t(crc32(0, &out[start + 4], length + 4)));
}

}  // namespace

void Image::ExpandToRGBA() {
  if (channels == 4) return;
  const std::size_t count = std::size_t(width) * height;
  std::vector<std::uint8_t> rgba(count * 4);
  for (std::size_t i = 0; i < count; ++i) {
    const std::uint8_t alpha = channels == 2 ? pixels[2 * i + 1] : 255;
    const std::uint8_t grey = Premultiplied(pixels[channels * i], alpha);
    rgba[4 * i] = rgba[4 * i + 1] = rgba[4 * i + 2] = grey;
    rgba[4 * i + 3] = alpha;
  }
  pixels = std::move(rgba);
  channels = 4;
}

std::optional<Image> Png_Decode(std::span<const std::uint8_t> file) {
  png_image png{};
  png.version = PNG_IMAGE_VERSION;
  struct Freed {
    png_image& png;
    ~Freed() { png_image_free(&png); }
  } freed{png};
  if (!png_image_begin_read_from_memory(&png, file.data(), file.size())) return {};
  if (png.width > unsigned(kLargestImage) || png.height > unsigned(kLargestImage)) return {};
  // A few bytes may promise a picture that fills the memory. Packing makes data at most this much smaller.
  constexpr std::uint64_t kSmallestShare = 1032, kPixelsInByte = 8;
  if (std::uint64_t(png.width) * png.height > file.size() * kSmallestShare * kPixelsInByte) return {};

  png.flags |= PNG_IMAGE_FLAG_16BIT_sRGB;  // else sixteen bits are taken for linear light, and come out too bright
  Image image;
  image.width = int(png.width), image.height = int(png.height);
  const bool colored = png.format & (PNG_FORMAT_FLAG_COLOR | PNG_FORMAT_FLAG_COLORMAP);
  const bool alpha = png.format & PNG_FORMAT_FLAG_ALPHA;
  png.format = colored ? PNG_FORMAT_RGBA : alpha ? PNG_FORMAT_GA : PNG_FORMAT_GRAY;
  image.channels = colored ? 4 : alpha ? 2 : 1;
  image.pixels.resize(std::size_t(image.width) * image.height * image.channels);
  if (!png_image_finish_read(&png, nullptr, image.pixels.data(), 0, nullptr)) return {};
  if (colored)
    for (std::size_t i = 0; i < image.pixels.size(); i += 4) {
      std::uint8_t* p = &image.pixels[i];
      if (p[3] != 255)
        for (int c = 0; c < 3; ++c) p[c] = Premultiplied(p[c], p[3]);
    }
  return image;
}

std::vector<std::uint8_t> Png_EncodeRGBA(int width, int height, const std::uint8_t* pixels) {
  if (width <= 0 || height <= 0 || !pixels) return {};
  std::vector<std::uint8_t> out{0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'};
  std::size_t chunk = out.size();
  out.resize(chunk + 8);
  Append32(out, std::uint32_t(width));
  Append32(out, std::uint32_t(height));
  for (std::uint8_t byte : {8, 6, 0, 0, 0}) out.push_back(byte);  // 8 bits, RGBA, not interlaced
  FinishChunk(out, chunk, "IHDR");

  z_stream stream{};
  if (deflateInit(&stream, 1) != Z_OK) return {};
  const std::size_t rowBytes = std::size_t(width) * 4;
  std::vector<std::uint8_t> straight(rowBytes), filtered(rowBytes + 1);
  std::vector<std::uint8_t> packed(std::size_t(1) << 18);
  // Rows go through in one data chunk after the other, so that no length outgrows its 32 bits.
  for (int y = 0; y < height; ++y) {
    const std::uint8_t* row = pixels + rowBytes * y;
    for (std::size_t i = 0; i < rowBytes; i += 4) {
      const int alpha = row[i + 3];
      if (alpha == 255)
        std::memcpy(&straight[i], row + i, 4);
      else
        for (int c = 0; c < 3; ++c) straight[i + c] = Straight(row[i + c], alpha);
      straight[i + 3] = std::uint8_t(alpha);
    }
    filtered[0] = 1;  // each byte is told as the difference from the pixel to its left
    for (std::size_t i = 0; i < rowBytes; ++i)
      filtered[i + 1] = std::uint8_t(straight[i] - (i < 4 ? 0 : straight[i - 4]));

    stream.next_in = filtered.data(), stream.avail_in = uInt(filtered.size());
    const int flush = y == height - 1 ? Z_FINISH : Z_NO_FLUSH;
    do {
      stream.next_out = packed.data(), stream.avail_out = uInt(packed.size());
      deflate(&stream, flush);
      const std::size_t size = packed.size() - stream.avail_out;
      if (size == 0) continue;
      chunk = out.size();
      out.resize(chunk + 8);
      out.insert(out.end(), packed.begin(), packed.begin() + std::ptrdiff_t(size));
      FinishChunk(out, chunk, "IDAT");
    } while (stream.avail_out == 0);
  }
  deflateEnd(&stream);
  chunk = out.size();
  out.resize(chunk + 8);
  FinishChunk(out, chunk, "IEND");
  return out;
}

}  // namespace engine
