#include "document/formats/import.h"

#include <sys/mman.h>

#include <QFileInfo>
#include <QPainter>

#include "document/engine_images.h"
#include "document/formats/color_profile.h"
#include "document/formats/file_errors.h"
#include "document/formats/package_builder.h"
#include "document/formats/photograph.h"
#include "document/formats/psd_blend_keys.h"
#include "document/formats/psd_path.h"
#include "document/formats/psd_reader.h"
#include "document/package/layered_drawing.h"
#include "services/regular_file.h"

namespace {

constexpr qint64 kLongestPsd = qint64(4) << 30;    // bytes; its lengths have 32 bits
constexpr qint64 kMostPixelsAtRisk = 100'000'000;  // of all layers
constexpr qint64 kMostBytesAtRisk = 4 * kMostPixelsAtRisk;

QString extensionOf(const QString& path) { return QFileInfo(path).suffix().toLower(); }

Error errorOf(psd::Fault fault) {
  switch (fault) {
    case psd::Fault::NotPhotoshop:
      return fileError("This is no Photoshop file.");
    case psd::Fault::TooLarge:
      return tooLargeError();
    case psd::Fault::ColorMode:
      return fileError("Only Photoshop files in RGB or grayscale with 8 bits per channel can be opened.");
    case psd::Fault::Adjustments:
      return fileError(
          "This file has adjustment or fill layers, which can't be shown. Merge or hide them, and try again.");
    case psd::Fault::Effects:
      return fileError("This file has layer effects, which can't be shown. Merge or hide them, and try again.");
    case psd::Fault::Masks:
      return fileError("This file has a vector mask or a soft mask, which can't be shown. Apply it, and try again.");
    case psd::Fault::BlendMode:
      return fileError("This file has a blend mode that can't be shown. Merge or hide that layer, and try again.");
    case psd::Fault::Damaged:
      break;
  }
  return damagedError();
}

Error errorOf(PhotographFault fault) {
  if (fault == PhotographFault::ForeignTiff)
    return fileError("Only TIFF files in RGB or grayscale with interleaved channels can be opened.");
  return fault == PhotographFault::TooLarge ? tooLargeError() : damagedError();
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

std::optional<QImage> pictureOf(const psd::Document& document, const psd::Layer& layer) {
  std::optional<QImage> picture;
  if (!layer.merged.empty())
    picture = merge(document, layer);
  else if (const auto pixels = psd::pixelsOf(document, layer))
    picture = QImage(pixels->data(), document.width, document.height, QImage::Format_RGBA8888).copy();
  if (!picture) return {};
  picture->convertTo(QImage::Format_RGBA8888_Premultiplied);
  for (const psd::Mask& mask : layer.masks) {
    if (mask.path.empty()) continue;
    const QImage shape = imageOfPath(mask, picture->size());
    if (shape.isNull()) return {};
    QPainter painter(&*picture);
    painter.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    painter.drawImage(0, 0, shape);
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

// The layers of a document on their way into a drawing.
class LayerStack {
 public:
  LayerStack(const psd::Document& document, PSD2QLKDocument& builder)
      : document_(document),
        builder_(builder),
        below_(QSize(document.width, document.height).scaled(kSide, kSide, Qt::KeepAspectRatio).expandedTo({1, 1}),
               Qt::white) {
    const auto profile = QByteArray::fromRawData(reinterpret_cast<const char*>(document.colorProfile.data()),
                                                 qsizetype(document.colorProfile.size()));
    if (!document.isGrey && !profile.isEmpty()) colors_ = QColorSpace::fromIccProfile(profile);
  }

  [[nodiscard]] bool add(const psd::Layer& layer) {  // false: it is damaged
    if (layer.mayStayApart && looksSameApart(layer))
      return std::ranges::all_of(layer.merged, [this](const psd::Layer& part) { return add(part); });
    auto picture = pictureOf(document_, layer);
    if (!picture) return false;
    below_.add(*picture, settingsOf(layer));
    convertToSrgb(*picture, colors_);
    builder_.addLayerWithImage(*picture, settingsOf(layer));
    return true;
  }

 private:
  static constexpr int kSide = 512;  // pixels; a small picture tells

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
  PSD2QLKDocument& builder_;
  QColorSpace colors_;
  Composite below_;
};

Imported packageFromPsd(const QString& path, const ImportCanvas& canvas, const ImportProgress& progress) {
  const auto file = openRegularFile(path, kLongestPsd);
  if (!file) return unreadableError();
  const uchar* bytes = file->map(0, file->size());  // only what is looked at comes into memory
  const auto read = psd::read(bytes ? ByteSpan(bytes, size_t(file->size())) : ByteSpan());
  if (const auto* fault = std::get_if<psd::Fault>(&read)) return errorOf(*fault);

  const auto& document = std::get<psd::Document>(read);
  if (std::max(document.width, document.height) > canvas.longestSide) return tooLargeError();
  // A damaged layer is found before the others fill the memory. What was looked at would count as ours, too.
  if (psd::pixelsToDecode(document) > kMostPixelsAtRisk)
    for (const psd::Layer& layer : document.layers) {
      if (!psd::arePixelsWhole(layer)) return damagedError();
      ::madvise(const_cast<uchar*>(bytes), size_t(file->size()), MADV_DONTNEED);
    }
  PSD2QLKDocument builder({document.width, document.height});
  LayerStack stack(document, builder);
  int done = 0;
  for (const psd::Layer& layer : document.layers) {
    if (!stack.add(layer)) return damagedError();
    if (progress) progress(++done / double(document.layers.size()));
  }
  return builder.commit();
}

// The JPEG decoder paints what is missing grey and calls it a success. After the last scan's start only the end
// marker has these bytes.
bool isWholeJpeg(QFile& file) {
  const uchar* mapped = file.map(0, file.size());
  const QByteArrayView bytes(mapped, mapped ? file.size() : 0);
  const qsizetype lastScan = bytes.lastIndexOf("\xff\xda");
  return bytes.lastIndexOf("\xff\xd9") > lastScan || bytes.count("\xff\xd9") > 1;  // or other data follow the picture
}

Imported packageFromPicture(const QString& path, const ImportCanvas& canvas) {
  const auto file = openRegularFile(path);
  if (!file) return unreadableError();
  QImageReader reader(file.get());
  const QByteArray format = reader.format();
  if (format != "jpeg" && format != "png" && format != "tiff")  // the plug-ins know more, less well tried
    return fileError("This file can't be opened. Quillora opens JPEG, PNG, TIFF, Photoshop and its own files.");
  if (format == "jpeg" && !isWholeJpeg(*file)) return damagedError();
  const auto read = readPhotograph(reader, canvas.longestSide);
  if (const auto* fault = std::get_if<PhotographFault>(&read)) return errorOf(*fault);
  return packageFromImage(std::get<QImage>(read), canvas);
}

// Read one by one, so a damaged layer is found before the others fill the memory.
bool hasDamagedLayer(const LayeredDrawing& drawing) {
  qint64 bytes = 0;
  for (const LayeredDrawing::Layer& layer : drawing.layers) bytes += QFileInfo(layer.file).size();
  return bytes > kMostBytesAtRisk && std::ranges::any_of(drawing.layers, [](const LayeredDrawing::Layer& layer) {
           return !layer.isEmpty() && layer.image().isNull();
         });
}

// Whatever else lies in it stays behind.
Imported packageFromPackage(const QString& path, const ImportCanvas& canvas) {
  const LayeredDrawing drawing = LayeredDrawing::ofPackage(path);
  if (hasDamagedLayer(drawing)) return damagedError();
  auto read = readPackage(path, KeepPictures::No);
  if (const auto* fault = std::get_if<PackageFault>(&read)) {
    if (*fault == PackageFault::TooLarge) return tooLargeError();
    if (*fault == PackageFault::NotArrived) return notArrivedError();
    return *fault == PackageFault::TooNew ? fileError("Update Quillora to open this file") : damagedError();
  }
  auto& opened = std::get<OpenedPackage>(read);
  if (opened.listWasDamaged || !opened.damagedLayers.empty() || opened.package.size().isEmpty()) return damagedError();
  if (qint64(drawing.size.width()) * drawing.size.height() > psd::kMostCanvasPixels ||
      std::max(drawing.size.width(), drawing.size.height()) > canvas.longestSide)
    return tooLargeError();
  // Its layers get the usual names, and previews that are known to be pictures of it.
  return encodePackage({.properties = opened.package.properties,
                        .size = opened.package.size(),
                        .layers = {opened.package.layers.begin(), opened.package.layers.end()},
                        .preview = {drawing.size, bytesOf(drawing.composite().value_or(QImage()))},
                        .parent = opened.package.parent});
}

}  // namespace

QStringList importedExtensions() { return {"jpg", "jpeg", "png", "tif", "tiff", "psd", "qlk", "quillora"}; }
bool isImportedType(const QString& path) { return importedExtensions().contains(extensionOf(path)); }
bool isPackageType(const QString& path) { return extensionOf(path) == "qlk" || extensionOf(path) == "quillora"; }

Imported packageFromFile(const QString& path, const ImportCanvas& canvas, const ImportProgress& progress) {
  const QFileInfo file(path);
  if (file.isDir() && isPackageType(path)) return packageFromPackage(file.canonicalFilePath(), canvas);
  if (!file.isFile()) return unreadableError();  // a pipe or a device would never end
  if (isPackageType(path)) return damagedError();
  return extensionOf(path) == "psd" ? packageFromPsd(path, canvas, progress) : packageFromPicture(path, canvas);
}

Imported packageFromImage(const QImage& image, const ImportCanvas& canvas) {
  if (image.isNull()) return damagedError();
  const QSize size = fittingSize(image.size(), canvas.longestSide);
  PSD2QLKDocument builder(size);
  builder.isUsingImportedPhoto = true;
  builder.addLayerWithImage(
      size == image.size() ? image : image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), {});
  return builder.commit();
}
