#include "document/formats/psd_writer.h"

#include <cmath>
#include <thread>

#include "document/formats/file_errors.h"
#include "document/formats/pack_bits.h"
#include "document/formats/psd_blend_keys.h"
#include "document/formats/psd_file.h"
#include "document/formats/whole_file.h"
#include "services/data/compression.h"

namespace {

constexpr int kChannelIds[] = {0, 1, 2, -1};
constexpr int kNameLength = 15;  // with its length byte a multiple of four

void copyChannel(const uchar* pixels, int channel, int count, std::uint8_t* to) {
  for (int i = 0; i < count; ++i) to[i] = pixels[4 * i + channel];
}

QByteArray zippedChannel(const QImage& rgba, int channel) {
  QByteArray plane(qsizetype(rgba.width()) * rgba.height(), Qt::Uninitialized);
  copyChannel(rgba.constBits(), channel, int(plane.size()), reinterpret_cast<std::uint8_t*>(plane.data()));
  const char compression[] = {0, char(psd::Compression::Zip)};
  QByteArray data = QByteArray(compression, sizeof compression) + zlibDeflate(plane).value_or(QByteArray());
  if (data.size() % 2) data.append('\0');
  return data;
}

ByteBuffer layerRecord(QSize size, const std::array<QByteArray, 4>& channels, const QString& name,
                       const LayerSettings& settings) {
  constexpr int kHidden = 2;
  ByteBuffer record;
  for (const int edge : {0, 0, size.height(), size.width()}) appendValue(record, unsigned(edge), 4);
  appendValue(record, channels.size(), 2);
  for (size_t i = 0; i < channels.size(); ++i) {
    appendValue(record, std::uint16_t(kChannelIds[i]), 2);
    appendValue(record, size_t(channels[i].size()), 4);
  }
  appendText(record, "8BIM");
  appendText(record, psd::keyOfBlendMode(settings.blendMode));
  appendValue(record, unsigned(std::lround(settings.opacity / 100 * 255)), 1);
  appendValue(record, 0, 1);  // not clipped
  appendValue(record, settings.hidden ? kHidden : 0, 1);
  appendValue(record, 0, 1);
  appendValue(record, 4 + 4 + 1 + kNameLength, 4);
  appendValue(record, 0, 4);  // no mask
  appendValue(record, 0, 4);  // no blending ranges
  appendValue(record, kNameLength, 1);
  appendText(record, name.toLatin1().leftJustified(kNameLength, ' ', true).toStdString());
  return record;
}

void appendResource(ByteBuffer& to, unsigned id, const ByteBuffer& data) {
  appendText(to, "8BIM");
  appendValue(to, id, 2);
  appendValue(to, 0, 2);  // no name
  appendValue(to, data.size(), 4);
  appendBytes(to, data);
}

}  // namespace

void WriterPause::setPaused(bool paused) {
  const std::scoped_lock lock(mutex_);
  paused_ = paused;
  resumed_.notify_all();
}

void WriterPause::setCancelled(bool cancelled) {
  const std::scoped_lock lock(mutex_);
  cancelled_ = cancelled;
  resumed_.notify_all();
}

bool WriterPause::shouldReturn() {
  std::unique_lock lock(mutex_);
  resumed_.wait(lock, [this] { return cancelled_ || !paused_; });
  return cancelled_;
}

void PSDWriter::addLayerWithImage(const QImage& image, const QString& name, const LayerSettings& settings,
                                  QPoint offset) {
  if (pause_->shouldReturn() || documentSize_.isEmpty() || image.isNull()) return;
  QImage rgba = (shouldFlipLayerData ? image.mirrored() : image).convertToFormat(QImage::Format_RGBA8888);
  if (const QRect canvas(-offset, documentSize_); rgba.rect() != canvas) rgba = rgba.copy(canvas);
  PSDLayer& layer = layers_.emplace_back();
  {
    std::vector<std::jthread> packers;
    for (int i = 0; i < 4; ++i) packers.emplace_back([&, i] { layer.channels[size_t(i)] = zippedChannel(rgba, i); });
    if (!settings.hidden && !flattenedData_) flattenedData_.emplace(documentSize_, Qt::white);
    if (flattenedData_) flattenedData_->add(rgba, settings);
  }
  layer.record = layerRecord(documentSize_, layer.channels, name, settings);
}

void PSDWriter::appendFileHeader(ByteBuffer& to) const {
  constexpr unsigned kDepth = 8, kRgbMode = 3, kResolution = 1005, kTargetLayer = 1024;
  ByteBuffer resources;
  appendResource(resources, kResolution, {0, 72, 0, 0, 0, 1, 0, 1, 0, 72, 0, 0, 0, 1, 0, 1});  // dots an inch
  appendResource(resources, kTargetLayer, {0, 0});

  appendText(to, "8BPS");
  appendValue(to, 1, 2);  // the version
  appendValue(to, 0, 6);
  appendValue(to, std::size(kChannelIds), 2);
  appendValue(to, unsigned(documentSize_.height()), 4);
  appendValue(to, unsigned(documentSize_.width()), 4);
  appendValue(to, kDepth, 2);
  appendValue(to, kRgbMode, 2);
  appendValue(to, 0, 4);  // no palette
  appendValue(to, resources.size(), 4);
  appendBytes(to, resources);
}

// The lengths of all packed rows, channel by channel, then the rows. Without a visible layer they are all empty.
void PSDWriter::appendFileFooter(ByteBuffer& to) const {
  const QImage rgba = flattenedData_ ? flattenedData_->image().convertToFormat(QImage::Format_RGBA8888) : QImage();
  ByteBuffer rows, row(size_t(rgba.width()));
  appendValue(to, unsigned(psd::Compression::PackBits), 2);
  for (int channel = 0; channel < 4; ++channel)
    for (int y = 0; y < documentSize_.height(); ++y) {
      if (flattenedData_) copyChannel(rgba.constScanLine(y), channel, rgba.width(), row.data());
      const ByteBuffer packed = packedBits(row);
      appendValue(to, packed.size(), 2);
      appendBytes(rows, packed);
    }
  appendBytes(to, rows);
}

std::optional<Error> PSDWriter::createPSDFile(const QString& path) {
  if (pause_->shouldReturn()) return noMemoryError();  // nothing else cancels it
  if (layers_.empty()) return nothingToExportError();
  ByteBuffer records;
  appendValue(records, layers_.size(), 2);
  qint64 length = 0;  // even, like all its parts
  for (const PSDLayer& layer : layers_) {
    appendBytes(records, layer.record);
    for (const QByteArray& channel : layer.channels) length += channel.size();
  }
  length += qint64(records.size());
  if (length + 4 > std::numeric_limits<std::int32_t>::max())
    return fileError("This drawing is too large for a Photoshop file.", kTooLargeDrawing);

  ByteBuffer head, foot;
  appendFileHeader(head);
  appendFileFooter(foot);
  appendValue(head, quint64(length + 4), 4);
  appendValue(head, quint64(length), 4);
  appendBytes(head, records);

  WholeFile file(path);
  if (!file.open(QIODevice::WriteOnly)) return notWrittenError();
  const auto write = [&](const ByteBuffer& bytes) {
    file.write(reinterpret_cast<const char*>(bytes.data()), qint64(bytes.size()));
  };
  write(head);
  for (const PSDLayer& layer : layers_)
    for (const QByteArray& channel : layer.channels) file.write(channel);
  write(foot);
  if (pause_->shouldReturn()) return noMemoryError();
  if (!file.commit()) return notWrittenError();
  return {};
}
