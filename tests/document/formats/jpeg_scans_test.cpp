#include "document/formats/jpeg_scans.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>
#include <QImageWriter>

namespace {

QByteArray progressiveJpeg() {
  QBuffer file;
  QImageWriter writer(&file, "jpeg");
  writer.setProgressiveScanWrite(true);
  QImage picture(64, 64, QImage::Format_Grayscale8);
  for (int y = 0; y < 64; ++y)
    for (int x = 0; x < 64; ++x) picture.setPixel(x, y, qRgb(x * y, x * y, x * y));
  writer.write(picture);
  return file.data();
}

// Its last scan again and again, until there are so many.
QByteArray withScans(qsizetype count) {
  QByteArray jpeg = progressiveJpeg();
  const QByteArray scan = jpeg.sliced(jpeg.lastIndexOf("\xff\xda")).chopped(2);
  return jpeg.chopped(2) + scan.repeated(count - jpeg.count("\xff\xda")) + "\xff\xd9";
}

// What cameras keep beside the picture, a smaller JPEG for instance, is none of its scans.
QByteArray withThumbnail(QByteArray jpeg, const QByteArray& thumbnail) {
  const qsizetype length = thumbnail.size() + 2;
  return jpeg.insert(2, QByteArray("\xff\xe1") + char(length >> 8) + char(length) + thumbnail);
}

}  // namespace

TEST(JpegScans, AreCountedBeforeAnythingIsDecoded) {
  const struct {
    const char* name;
    QByteArray file;
    bool refused;
  } cases[] = {{"as programs write it", progressiveJpeg(), false},
               {"the most", withScans(kMostJpegScans), false},
               {"one more", withScans(kMostJpegScans + 1), true},
               {"one more, and cut off", withScans(kMostJpegScans + 1).chopped(2), true},
               {"in the thumbnail", withThumbnail(withScans(9), QByteArray("\xff\xda", 2).repeated(200)), false},
               {"cut off in a segment", QByteArray("\xff\xd8\xff\xe1\xff", 5), false},
               {"empty", {}, false}};
  for (const auto& [name, file, refused] : cases) {
    SCOPED_TRACE(name);
    QBuffer buffer;
    buffer.setData("before" + file);
    buffer.open(QIODevice::ReadOnly);
    buffer.seek(6);
    EXPECT_EQ(hasTooManyScans(buffer), refused);
    EXPECT_EQ(buffer.pos(), 6);
  }
  EXPECT_FALSE(QImage::fromData(withScans(kMostJpegScans)).isNull()) << "these are pictures";
}
