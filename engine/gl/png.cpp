#include "engine/gl/png.h"

#include <png.h>

#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstring>

#include "engine/engine.h"

// libpng reports an error by a long jump. The functions that call setjmp own nothing: their callers do.

namespace engine {

namespace {

constexpr int kCompressionLevel = 1;  // with the SUB filter an eighth of the time for a third more bytes

// c * alpha / 255, correctly rounded, without a division.
std::uint8_t Premultiplied(int c, int alpha) {
  const int t = c * alpha + 128;
  return std::uint8_t((t + t / 256) / 256);
}

// colour × 255 / alpha, rounded, by alpha and colour. A colour above its alpha becomes as bright as it can be.
const auto& StraightColors() {
  static const auto table = [] {
    std::array<std::array<std::uint8_t, 256>, 256> t{};
    for (int alpha = 1; alpha < 256; ++alpha)
      for (int color = 0; color < 256; ++color) t[alpha][color] = std::min(255, (color * 255 + alpha / 2) / alpha);
    return t;
  }();
  return table;
}

void Unpremultiply(const std::uint8_t* from, std::span<std::uint8_t> to) {
  const auto& table = StraightColors();
  for (std::size_t i = 0; i < to.size(); i += 4) {
    const auto& straight = table[from[i + 3]];
    for (std::size_t c = i; c < i + 3; ++c) to[c] = straight[from[c]];
    to[i + 3] = from[i + 3];
  }
}

void Premultiply(std::span<std::uint8_t> rgba) {
  for (std::size_t i = 0; i < rgba.size(); i += 4)
    if (const int alpha = rgba[i + 3]; alpha != 255)
      for (std::size_t c = i; c < i + 3; ++c) rgba[c] = Premultiplied(rgba[c], alpha);
}

[[noreturn]] void Fail(png_structp png, png_const_charp) { png_longjmp(png, 1); }
void IgnoreWarning(png_structp, png_const_charp) {}

struct Reader {
  png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, Fail, IgnoreWarning);
  png_infop info = png_create_info_struct(png);
  ~Reader() { png_destroy_read_struct(&png, &info, nullptr); }
};

struct Writer {
  png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, Fail, IgnoreWarning);
  png_infop info = png_create_info_struct(png);
  ~Writer() { png_destroy_write_struct(&png, &info); }
};

void TakeBytes(png_structp png, png_bytep into, std::size_t count) {
  auto& rest = *static_cast<std::span<const std::uint8_t>*>(png_get_io_ptr(png));
  if (count > rest.size()) png_error(png, "cut off");
  std::memcpy(into, rest.data(), count);
  rest = rest.subspan(count);
}

void AppendBytes(png_structp png, png_bytep bytes, std::size_t count) {
  auto& file = *static_cast<std::vector<std::uint8_t>*>(png_get_io_ptr(png));
  file.insert(file.end(), bytes, bytes + count);
}

// A few bytes may promise a picture that fills the memory. Packing makes data at most this much smaller.
bool CanHold(std::size_t fileSize, std::uint64_t pixels) {
  constexpr std::uint64_t kSmallestShare = 1032, kPixelsInByte = 8;
  return pixels <= fileSize * kSmallestShare * kPixelsInByte;
}

// Samples are taken as they are stored, whatever gamma the file names.
bool Read(Reader& reader, std::span<const std::uint8_t>& rest, Image& image) {
  if (setjmp(png_jmpbuf(reader.png))) return false;
  png_structp png = reader.png;
  const std::size_t fileSize = rest.size();
  png_set_read_fn(png, &rest, TakeBytes);
  png_set_user_limits(png, kLargestImage, kLargestImage);
  png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);  // texts and profiles may unpack to any size
  png_read_info(png, reader.info);
  image.width = int(png_get_image_width(png, reader.info));
  image.height = int(png_get_image_height(png, reader.info));
  if (!CanHold(fileSize, std::uint64_t(image.width) * image.height)) return false;

  png_set_expand(png);
  png_set_scale_16(png);
  if (png_get_color_type(png, reader.info) & PNG_COLOR_MASK_COLOR) png_set_add_alpha(png, 255, PNG_FILLER_AFTER);
  const int passes = png_set_interlace_handling(png);
  png_read_update_info(png, reader.info);
  image.channels = png_get_channels(png, reader.info);
  const std::size_t rowBytes = png_get_rowbytes(png, reader.info);
  image.pixels.resize(rowBytes * image.height);
  for (int pass = 0; pass < passes; ++pass)
    for (int y = 0; y < image.height; ++y) png_read_row(png, &image.pixels[rowBytes * y], nullptr);
  return true;
}

bool Write(Writer& writer, int height, const std::uint8_t* pixels, std::span<std::uint8_t> row,
           std::vector<std::uint8_t>& file) {
  if (setjmp(png_jmpbuf(writer.png))) return false;
  png_structp png = writer.png;
  png_set_write_fn(png, &file, AppendBytes, [](png_structp) {});
  png_set_IHDR(png, writer.info, row.size() / 4, height, 8, PNG_COLOR_TYPE_RGBA, PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  png_set_compression_level(png, kCompressionLevel);
  png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_SUB);
  png_write_info(png, writer.info);
  for (int y = 0; y < height; ++y) {
    Unpremultiply(pixels + row.size() * y, row);
    png_write_row(png, row.data());
  }
  png_write_end(png, nullptr);
  return true;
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
  Reader reader;
  Image image;
  if (!reader.info || !Read(reader, file, image)) return {};
  if (image.channels == 4) Premultiply(image.pixels);
  return image;
}

std::vector<std::uint8_t> Png_EncodeRGBA(int width, int height, const std::uint8_t* pixels) {
  if (width <= 0 || height <= 0 || !pixels) return {};
  Writer writer;
  std::vector<std::uint8_t> file, row(std::size_t(width) * 4);
  if (!writer.info || !Write(writer, height, pixels, row, file)) return {};
  return file;
}

}  // namespace engine

Bytes Engine_DecodePNG(std::span<const std::uint8_t> file) {
  auto image = engine::Png_Decode(file);
  if (!image) return {};
  image->ExpandToRGBA();
  return makeBytes(std::move(image->pixels));
}

std::vector<std::uint8_t> Engine_EncodePNG(int width, int height, const std::uint8_t* rgba) {
  return engine::Png_EncodeRGBA(width, height, rgba);
}
