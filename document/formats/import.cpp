#include "document/formats/import.h"

#include <QFileInfo>

#include "document/engine_images.h"
#include "document/formats/file_errors.h"
#include "document/formats/foreign_file.h"
#include "document/formats/package_builder.h"
#include "document/formats/photograph.h"
#include "document/formats/psd_file.h"
#include "document/formats/psd_import.h"
#include "document/package/layered_drawing.h"
#include "services/regular_file.h"

namespace {

QString extensionOf(const QString& path) { return QFileInfo(path).suffix().toLower(); }

Error errorOf(PhotographFault fault) {
  if (fault == PhotographFault::ForeignTiff)
    return fileError("This TIFF file is damaged, or of a kind that can't be opened.");
  return fault == PhotographFault::TooLarge ? tooLargeError() : damagedError();
}

Imported packageFromPicture(const QString& path, const ImportCanvas& canvas) {
  const auto file = openForeignFile(path);
  if (!file) return unreadableError();
  QImageReader reader(file.get());
  const QByteArray format = reader.format();
  if (format == "webp" || format == "gif" || format == "bmp")
    return fileError(
        "This file can't be opened. Quillora opens JPEG, PNG, TIFF, Photoshop and its own files. "
        "Import a photo places it in a drawing.");
  if (format != "jpeg" && format != "png" && format != "tiff")  // the plug-ins know more, less well tried
    return fileError("This file can't be opened. Quillora opens JPEG, PNG, TIFF, Photoshop and its own files.");
  const auto read = readPhotograph(reader, canvas.longestSide);
  if (const auto* fault = std::get_if<PhotographFault>(&read)) return errorOf(*fault);
  return packageFromImage(std::get<QImage>(read), canvas);
}

// Read one by one, so a damaged layer is found before the others fill the memory.
bool hasDamagedLayer(const LayeredDrawing& drawing) {
  constexpr qint64 kMostBytesAtRisk = 400'000'000;
  qint64 bytes = 0;
  for (const LayeredDrawing::Layer& layer : drawing.layers) bytes += QFileInfo(layer.file).size();
  return bytes > kMostBytesAtRisk && std::ranges::any_of(drawing.layers, [](const LayeredDrawing::Layer& layer) {
           return !layer.isEmpty() && layer.image().isNull();
         });
}

// Whatever else lies in it stays behind.
Imported packageFromPackage(const QString& path, const ImportCanvas& canvas) {
  LayeredDrawing drawing = LayeredDrawing::ofPackage(path);
  if (hasDamagedLayer(drawing)) return damagedError();
  auto read = readPackage(path);
  if (const auto* fault = std::get_if<PackageFault>(&read)) {
    if (*fault == PackageFault::TooLarge) return tooLargeError();
    if (*fault == PackageFault::NotArrived) return notArrivedError();
    return *fault == PackageFault::TooNew ? fileError("Update Quillora to open this file") : damagedError();
  }
  auto& opened = std::get<OpenedPackage>(read);
  if (opened.isDamaged() || opened.package.size().isEmpty()) return damagedError();
  if (qint64(drawing.size.width()) * drawing.size.height() > psd::kMostCanvasPixels ||
      std::max(drawing.size.width(), drawing.size.height()) > canvas.longestSide)
    return tooLargeError();
  for (size_t i = 0; i < std::min(drawing.layers.size(), opened.pictures.size()); ++i)
    if (const Picture& picture = opened.pictures[i]; picture.pixels)  // unpacked already
      drawing.layers[i] = {.settings = drawing.layers[i].settings,
                           .pixels = imageWithPixels(picture.pixels, picture.size)};
  // Its layers get the usual names, and previews that are known to be pictures of it.
  return ImportedDrawing{{encodePackage({.properties = opened.package.properties,
                                         .size = opened.package.size(),
                                         .layers = {opened.package.layers.begin(), opened.package.layers.end()},
                                         .preview = {drawing.size, bytesOf(drawing.composite().value_or(QImage()))},
                                         .parent = opened.package.parent}),
                          std::move(opened.pictures)}};
}

}  // namespace

QStringList importedExtensions() { return {"jpg", "jpeg", "png", "tif", "tiff", "psd", "qlk", "quillora"}; }
bool isImportedType(const QString& path) { return importedExtensions().contains(extensionOf(path)); }
bool isPackageType(const QString& path) { return extensionOf(path) == "qlk" || extensionOf(path) == "quillora"; }
bool isTooLongToImport(const QString& path) {
  return QFileInfo(path).size() > (extensionOf(path) == "psd" ? kLongestPsd : kLongestFile);
}

Imported packageFromFile(const QString& path, const ImportCanvas& canvas, const ImportProgress& progress) {
  const QFileInfo file(path);
  if (file.isDir() && isPackageType(path)) return packageFromPackage(file.canonicalFilePath(), canvas);
  if (file.isDir()) return fileError("This is a folder. Open the pictures in it instead.");
  if (!file.isFile()) return unreadableError();  // a pipe or a device would never end
  if (isPackageType(path)) return damagedError();
  if (isTooLongToImport(path)) return tooLargeError();
  return extensionOf(path) == "psd" ? packageFromPsd(path, canvas, progress) : packageFromPicture(path, canvas);
}

Imported packageFromImage(const QImage& image, const ImportCanvas& canvas, IsPhoto isPhoto) {
  if (image.isNull()) return damagedError();
  const QSize size = fittingSize(image.size(), canvas.longestSide);
  PSD2QLKDocument builder(size);
  builder.isUsingImportedPhoto = isPhoto == IsPhoto::Yes;
  builder.addLayerWithImage(
      size == image.size() ? image : image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), {});
  return ImportedDrawing{builder.commit()};
}
