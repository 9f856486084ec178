#include "document/formats/foreign_jpeg.h"

#include <csetjmp>
#include <cstdio>
#include <cstdlib>

#include <jerror.h>
#include <jpeglib.h>

#include "document/formats/color_profile.h"

namespace {

// The decoder reads through these, and leaves by a jump when it fails: nothing between has a destructor.
struct Source : jpeg_source_mgr {
  QIODevice* file;
  JOCTET block[16 << 10];
  bool hasEnded;
};
struct Errors : jpeg_error_mgr {
  std::jmp_buf leave;
  bool lackPixels;
};

boolean fill(j_decompress_ptr jpeg) {
  static constexpr JOCTET kEnd[] = {0xff, JPEG_EOI};
  Source& source = *static_cast<Source*>(jpeg->src);
  const qint64 read = source.file->read(reinterpret_cast<char*>(source.block), sizeof source.block);
  source.hasEnded = read <= 0;
  source.next_input_byte = source.hasEnded ? kEnd : source.block;
  source.bytes_in_buffer = source.hasEnded ? sizeof kEnd : size_t(read);
  return TRUE;
}

// The decoder paints grey what is missing, and only warns.
void hearWarning(j_common_ptr common, int) {
  const auto* jpeg = reinterpret_cast<j_decompress_ptr>(common);
  Errors& errors = *static_cast<Errors*>(jpeg->err);
  if (errors.msg_code == JWRN_HIT_MARKER && static_cast<Source*>(jpeg->src)->hasEnded) errors.lackPixels = true;
}

void skip(j_decompress_ptr jpeg, long count) {
  jpeg_source_mgr& source = *jpeg->src;
  for (; count > long(source.bytes_in_buffer); fill(jpeg)) count -= long(source.bytes_in_buffer);
  if (count <= 0) return;
  source.next_input_byte += count;
  source.bytes_in_buffer -= size_t(count);
}

class Decoder {
 public:
  explicit Decoder(QIODevice& file) {
    jpeg_.err = jpeg_std_error(&errors_);
    errors_.error_exit = [](j_common_ptr jpeg) { std::longjmp(static_cast<Errors*>(jpeg->err)->leave, 1); };
    errors_.emit_message = hearWarning;
    jpeg_create_decompress(&jpeg_);
    source_.file = &file;
    source_.next_input_byte = nullptr;
    source_.bytes_in_buffer = 0;
    source_.init_source = source_.term_source = [](j_decompress_ptr) {};
    source_.fill_input_buffer = fill;
    source_.skip_input_data = skip;
    source_.resync_to_restart = jpeg_resync_to_restart;
    jpeg_.src = &source_;
  }
  ~Decoder() {
    jpeg_destroy_decompress(&jpeg_);
    std::free(profile_);
  }
  Decoder(const Decoder&) = delete;

  bool start(int width) {
    constexpr int kProfile = JPEG_APP0 + 2, kSmallest = 8;
    if (setjmp(errors_.leave)) return false;
    jpeg_save_markers(&jpeg_, kProfile, 0xffff);
    jpeg_read_header(&jpeg_, TRUE);
    jpeg_read_icc_profile(&jpeg_, &profile_, &profileLength_);
    while (jpeg_.scale_denom < kSmallest && int(jpeg_.image_width / (2 * jpeg_.scale_denom)) >= width)
      jpeg_.scale_denom *= 2;
    jpeg_start_decompress(&jpeg_);
    return true;
  }

  bool readInto(uchar* rows, qsizetype rowLength) {
    if (setjmp(errors_.leave)) return false;
    while (jpeg_.output_scanline < jpeg_.output_height) {
      JSAMPROW row = rows + qsizetype(jpeg_.output_scanline) * rowLength;
      jpeg_read_scanlines(&jpeg_, &row, 1);
    }
    return !errors_.lackPixels;
  }

  bool isArithmetic() const { return jpeg_.arith_code; }
  size_t rowLength() const { return size_t(jpeg_.output_width) * size_t(jpeg_.output_components); }
  QSize size() const { return QSize(int(jpeg_.output_width), int(jpeg_.output_height)); }
  QByteArray profile() const { return {reinterpret_cast<const char*>(profile_), qsizetype(profileLength_)}; }

 private:
  jpeg_decompress_struct jpeg_{};
  Errors errors_{};
  Source source_{};
  JOCTET* profile_ = nullptr;
  unsigned profileLength_ = 0;
};

}  // namespace

bool hasAllPixels(QIODevice& file) {
  constexpr int kAsSmallAsPossible = 1;
  const qint64 place = file.pos();
  Decoder decoder(file);
  bool isWhole = decoder.start(kAsSmallAsPossible) && !decoder.isArithmetic();  // those bytes can end anywhere
  if (isWhole) {
    std::vector<uchar> row(decoder.rowLength());
    isWhole = decoder.readInto(row.data(), 0);
  }
  file.seek(place);
  return isWhole;
}

QImage readJpegOfInks(QIODevice& file, QSize atLeast) {
  Decoder decoder(file);
  if (!decoder.start(atLeast.width())) return {};
  QImage picture(decoder.size(), QImage::Format_RGBX8888);
  if (picture.isNull() || !decoder.readInto(picture.bits(), picture.bytesPerLine())) return {};
  convertInksToSrgb(picture, decoder.profile());
  return picture;
}
