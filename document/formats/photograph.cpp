#include "document/formats/photograph.h"

#include <QDataStream>

#include "document/formats/color_profile.h"
#include "document/formats/psd_file.h"
#include "document/package/memory.h"

namespace {

constexpr qint64 kMostJpegPixels = 400'000'000;  // some seconds of unpacking

qint64 areaOf(QSize size) { return qint64(size.width()) * size.height(); }

// The toolkit allocates no more than this for one picture.
qint64 mostPixelsAtOnce() { return (qint64(QImageReader::allocationLimit()) << 20) / 4; }

// Of printers' inks, or with one channel after the other: the toolkit calls the first damaged, and shows the second
// wrongly.
bool isForeignTiff(QIODevice& file) {
  constexpr int kVersion = 42, kColors = 262, kInks = 5, kChannels = 277, kArrangement = 284, kApart = 2;
  const qint64 place = file.pos();
  file.seek(0);
  QDataStream in(&file);
  char order = 0;
  quint16 version = 0, entries = 0, colors = 0, channels = 1, arrangement = 0;
  quint32 directory = 0;
  in.readRawData(&order, 1);
  in.setByteOrder(order == 'I' ? QDataStream::LittleEndian : QDataStream::BigEndian);
  in.skipRawData(1);
  in >> version >> directory;
  if (version == kVersion && file.seek(directory)) in >> entries;
  for (; entries > 0 && in.status() == QDataStream::Ok; --entries) {
    quint16 tag = 0, kind = 0, value = 0, rest = 0;
    quint32 count = 0;
    in >> tag >> kind >> count >> value >> rest;
    if (tag == kColors) colors = value;
    if (tag == kChannels) channels = value;
    if (tag == kArrangement) arrangement = value;
  }
  file.seek(place);
  return colors == kInks || (channels > 1 && arrangement == kApart);
}

}  // namespace

QSize fittingSize(QSize picture, int longestSide) {
  constexpr int kLayers = 2;
  const qint64 most = std::min<qint64>({psd::kMostCanvasPixels, mostCanvasPixels(kLayers), mostPixelsAtOnce()});
  while (std::max(picture.width(), picture.height()) > longestSide || areaOf(picture) > most)
    picture = QSize(picture.width() / 2, picture.height() / 2).expandedTo({1, 1});
  return picture;
}

std::variant<QImage, PhotographFault> readPhotograph(QImageReader& reader, int longestSide) {
  const QSize size = reader.size();
  if (size.isEmpty()) return PhotographFault::Damaged;
  if (reader.format() == "tiff" && isForeignTiff(*reader.device())) return PhotographFault::ForeignTiff;
  const bool isJpeg = reader.format() == "jpeg";
  if (areaOf(size) > (isJpeg ? kMostJpegPixels : mostPixelsAtOnce())) return PhotographFault::TooLarge;
  const QSize fitting = fittingSize(size, longestSide);
  if (isJpeg && fitting != size) reader.setScaledSize(fitting);  // its decoder never has the whole of it
  reader.setAutoTransform(true);
  QImage picture = reader.read();
  if (picture.isNull()) return PhotographFault::Damaged;
  if (!isJpeg && fitting != size)
    picture = picture.scaled(fittingSize(picture.size(), longestSide), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  convertToSrgb(picture, picture.colorSpace());
  return picture;
}
