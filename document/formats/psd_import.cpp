#include "document/formats/psd_import.h"

#include <sys/mman.h>

#include <QFileInfo>
#include <QPainter>
#include <QStorageInfo>
#include <ranges>

#include "document/formats/color_profile.h"
#include "document/formats/file_errors.h"
#include "document/formats/foreign_file.h"
#include "document/formats/package_builder.h"
#include "document/formats/photograph.h"
#include "document/formats/psd_blend_keys.h"
#include "document/formats/psd_merged.h"
#include "document/formats/psd_path.h"
#include "document/formats/psd_reader.h"
#include "document/formats/psd_rows.h"
#include "document/package/memory.h"
#include "document/package/watchdog.h"
#include "services/app.h"

namespace {

constexpr qint64 kMostBytesAtRisk = 400'000'000;    // of packed layers
constexpr qint64 kMostPixelsOfPaths = 100'000'000;  // a second's work

Error errorOf(psd::Fault fault) {
  switch (fault) {
    case psd::Fault::NotPhotoshop:
      return fileError("This is no Photoshop file.");
    case psd::Fault::TooLarge:
      return tooLargeError();
    case psd::Fault::ForeignLayers:
      return fileError(
          "This file has effects, colors or layers that can't be shown, and no picture of all of them. "
          "Merge its layers, and try again.");
    case psd::Fault::NoLayers:
    case psd::Fault::Damaged:
      break;
  }
  return damagedError();
}

LayerSettings settingsOf(const psd::Layer& layer) {
  return {.hidden = !layer.visible,
          .opacity = layer.opacity * 100,
          .blendMode = psd::blendModeOfKey(layer.blendKey),
          .alphaLocked = layer.transparencyProtected};
}

std::optional<QImage> pictureOf(const psd::Document& document, const psd::Layer& layer);

std::optional<QImage> merge(const psd::Document& document, const psd::Layer& layer) {
  Composite composite({document.width, document.height}, Qt::transparent);
  QImage shape;
  for (const psd::Layer& part : layer.merged) {
    const auto picture = pictureOf(document, part);
    if (!picture) return {};
    if (layer.mergesIntoFirstOnly && shape.isNull()) {
      shape = *picture;  // its colours without their transparency, which comes back below
      composite = Composite(shape.convertToFormat(QImage::Format_ARGB32).convertToFormat(QImage::Format_RGB32));
    } else {
      composite.add(*picture, settingsOf(part));
    }
  }
  QImage merged = composite.image();
  if (!shape.isNull()) {
    QPainter painter(&merged);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.drawImage(0, 0, shape);
  }
  merged.convertTo(QImage::Format_RGBA8888);
  if (!psd::applyMasks(document, layer.masks, {merged.bits(), size_t(merged.sizeInBytes())})) return {};
  return merged;
}

std::optional<QImage> ownPictureOf(const psd::Document& document, const psd::Layer& layer) {
  QImage picture(document.width, document.height, QImage::Format_RGBA8888);
  picture.fill(Qt::transparent);
  if (!psd::readPixels(document, layer, {picture.bits(), size_t(picture.sizeInBytes())})) return {};
  return picture;
}

std::optional<QImage> pictureOf(const psd::Document& document, const psd::Layer& layer) {
  auto picture = layer.merged.empty() ? ownPictureOf(document, layer) : merge(document, layer);
  if (!picture) return {};
  for (const psd::Mask& mask : layer.masks) {
    if (mask.path.empty()) continue;
    picture->convertTo(QImage::Format_RGBA8888_Premultiplied);
    QPainter painter(&*picture);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.drawImage(0, 0, imageOfPath(mask, picture->size()));
  }
  return picture;
}

bool looksLike(const QImage& a, const QImage& b) {
  constexpr int kNoticeable = 32, kMostPixels = 200;  // one in so many may differ by more
  int different = 0;
  for (int y = 0; y < a.height(); ++y)
    for (int x = 0; x < a.width(); ++x) {
      const QRgb one = a.pixel(x, y), other = b.pixel(x, y);
      different += std::abs(qRed(one) - qRed(other)) > kNoticeable ||
                   std::abs(qGreen(one) - qGreen(other)) > kNoticeable ||
                   std::abs(qBlue(one) - qBlue(other)) > kNoticeable;
    }
  return different * kMostPixels <= a.width() * a.height();
}

bool mayStayApart(const psd::Layer& layer) {
  return layer.mayStayApart || std::ranges::any_of(layer.merged, mayStayApart);
}

// The layers of a document on their way into a drawing.
class LayerStack {
 public:
  explicit LayerStack(const psd::Document& document)
      : document_(document),
        below_(QSize(document.width, document.height).scaled(kSide, kSide, Qt::KeepAspectRatio).expandedTo({1, 1}),
               Qt::white) {}

  [[nodiscard]] bool add(const psd::Layer& layer) {  // false: it is damaged
    if (layer.mayStayApart && looksSameApart(layer))
      return std::ranges::all_of(layer.merged, [this](const psd::Layer& part) { return add(part); });
    PSD2QLKDocument::Read read = [this, &layer] { return pictureOf(document_, layer); };
    if (needsBelow_) {
      const auto picture = read();
      if (!picture) return false;
      below_.add(*picture, settingsOf(layer));
      read = [picture] { return picture; };
    }
    builder_.addLayer([this, read] { return inSrgb(read()); }, settingsOf(layer));
    return !builder_.isDamaged();
  }

  qint64 packedBytes() const { return builder_.packedBytes(); }

  Imported commit() {
    OpenedPackage drawing = builder_.commit();
    if (builder_.isDamaged()) return damagedError();
    return ImportedDrawing{std::move(drawing)};
  }

 private:
  static constexpr int kSide = 512;  // pixels; a small picture tells

  std::optional<QImage> inSrgb(std::optional<QImage> picture) const {
    if (!picture) return {};
    convertToSrgb(*picture, profile_);  // before the colours below a faint place are rounded
    picture->convertTo(QImage::Format_RGBA8888_Premultiplied);
    return picture;
  }

  bool looksSameApart(const psd::Layer& layer) const {
    Composite merged(below_.image().size(), Qt::transparent), together = below_, apart = below_;
    for (const psd::Layer& part : layer.merged) {
      const QImage picture = pictureOf(document_, part).value_or(QImage());
      merged.add(picture, settingsOf(part));
      apart.add(picture, settingsOf(part));
    }
    together.add(merged.image(), {});
    return looksLike(together.image(), apart.image());
  }

  const psd::Document& document_;
  const QByteArray profile_ = QByteArray::fromRawData(reinterpret_cast<const char*>(document_.colorProfile.data()),
                                                      qsizetype(document_.colorProfile.size()));
  const bool needsBelow_ =
      std::ranges::any_of(document_.layers, [](const psd::Layer& layer) { return mayStayApart(layer); });
  Composite below_;
  PSD2QLKDocument builder_{{document_.width, document_.height}};  // the last member: its threads use the others
};

std::int64_t pixelsToFill(const std::vector<psd::Layer>& layers, QSize canvas) {
  std::int64_t pixels = 0;
  for (const psd::Layer& layer : layers) {
    for (const psd::Mask& mask : layer.masks) pixels += psd::pixelsToFill(mask, canvas);
    pixels += pixelsToFill(layer.merged, canvas);
  }
  return pixels;
}

// At most: some stay apart only where that looks the same.
qint64 layersOf(const std::vector<psd::Layer>& layers) {
  qint64 count = 0;
  for (const psd::Layer& layer : layers) count += layer.mayStayApart ? layersOf(layer.merged) : 1;
  return count;
}

bool keepsItsLayers(const psd::Document& document, const ImportCanvas& canvas) {
  const QSize size(document.width, document.height);
  return std::max(size.width(), size.height()) <= canvas.longestSide &&
         fitsMemory(size, layersOf(document.layers) + 1) && pixelsToFill(document.layers, size) <= kMostPixelsOfPaths;
}

Imported packageFromLayers(const psd::Document& document, ByteSpan bytes, const ImportProgress& progress) {
  LayerStack stack(document);
  bool isRestWhole = false;
  for (size_t i = 0; i < document.layers.size(); ++i) {
    // A damaged layer is found before the others fill the memory.
    const std::span rest = std::span(document.layers).subspan(i);
    if (stack.packedBytes() > kMostBytesAtRisk && !std::exchange(isRestWhole, true) &&
        !std::ranges::all_of(rest, psd::arePixelsWhole))
      return damagedError();
    if (!Watchdog::mayGoOn() || !stack.add(document.layers[i])) return damagedError();
    ::madvise(const_cast<uchar*>(bytes.data()), bytes.size(), MADV_DONTNEED);  // it would count as ours
    if (progress) progress(double(i + 1) / double(document.layers.size()));
  }
  return stack.commit();
}

Imported packageFromMerged(const psd::Merged& merged, psd::Fault whyMerged, const ImportCanvas& canvas) {
  if (!canBeRead({merged.width, merged.height}, 8)) return tooLargeError();
  Imported imported = packageFromImage(psd::pictureOf(merged), canvas, IsPhoto::No);
  if (auto* drawing = std::get_if<ImportedDrawing>(&imported)) {
    if (whyMerged == psd::Fault::ForeignLayers)
      drawing->note = "This file has effects, colors or layers that can't be shown, so it was opened as one layer.";
    if (whyMerged == psd::Fault::TooLarge)
      drawing->note = "This file is too large for its layers, so it was opened as one layer.";
  }
  return imported;
}

// Some programs leave the merged picture all zero, and don't say so.
bool isLeftBlank(const psd::Merged& merged) {
  bool isBlank = true;
  const auto look = [&](int, ByteSpan row) {
    isBlank = isBlank && std::ranges::all_of(row, [](std::uint8_t sample) { return sample == 0; });
  };
  return std::ranges::all_of(merged.channels,
                             [&](const psd::Plane& channel) { return psd::forEachRow(channel, look) && isBlank; });
}

// Whether a visible layer can't look like zeros: it has another colour than black, or any where they are transparent.
// False also where the layers can't be read.
bool showsMoreThanZeros(ByteSpan bytes, bool areTransparent) {
  const auto parsed = psd::parse(bytes);
  const auto* file = std::get_if<psd::File>(&parsed);
  if (!file) return false;
  psd::Document visible{file->width, file->height, file->isGrey};
  std::vector<bool> groups{true};  // those around, whether they are visible
  for (const psd::Record& record : file->records | std::views::reverse) {
    const bool isVisible = groups.back() && record.visible && record.opacity > 0;
    if (record.kind == psd::Record::Kind::Group) groups.push_back(isVisible);
    if (record.kind == psd::Record::Kind::EndOfGroup && groups.size() > 1) groups.pop_back();
    if (record.kind == psd::Record::Kind::Pixels && isVisible)
      visible.layers.push_back({.masks = record.masks, .source = record});
  }
  if (psd::pixelsToDecode(visible) > psd::kMostPixels) return false;
  return std::ranges::any_of(visible.layers, [&](const psd::Layer& layer) {
    const auto picture = Watchdog::mayGoOn() ? ownPictureOf(visible, layer) : std::nullopt;
    if (!picture) return false;
    const std::span pixels(picture->constBits(), size_t(picture->sizeInBytes()));
    for (size_t i = 0; i < pixels.size(); i += 4)
      if (pixels[i + 3] && (areTransparent || pixels[i] || pixels[i + 1] || pixels[i + 2])) return true;
    return false;
  });
}

bool hasRoomFor(const QString& copied) {
  return QStorageInfo(app().files.temporary).bytesAvailable() > QFileInfo(copied).size();
}

}  // namespace

Imported packageFromPsd(const QString& path, const ImportCanvas& canvas, const ImportProgress& progress) {
  const auto file = copyForeignFile(path, kLongestPsd);
  if (!file) return hasRoomFor(path) ? unreadableError() : noRoomError();
  const uchar* mapped = file->map(0, file->size());  // only what is looked at comes into memory
  const ByteSpan bytes(mapped, mapped ? size_t(file->size()) : 0);
  const auto read = psd::read(bytes);
  const auto* document = std::get_if<psd::Document>(&read);
  if (document && keepsItsLayers(*document, canvas)) return packageFromLayers(*document, bytes, progress);
  const psd::Fault fault = document ? psd::Fault::TooLarge : std::get<psd::Fault>(read);
  const auto merged = fault == psd::Fault::Damaged ? std::nullopt : psd::parseMerged(bytes);
  if (merged && isLeftBlank(*merged) && showsMoreThanZeros(bytes, merged->isTransparent))
    return errorOf(psd::Fault::ForeignLayers);
  return merged ? packageFromMerged(*merged, fault, canvas) : errorOf(fault);
}
