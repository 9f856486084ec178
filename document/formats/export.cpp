#include "document/formats/export.h"

#include <QDir>
#include <QRegularExpression>

#include "document/engine_images.h"
#include "document/formats/file_errors.h"
#include "document/formats/psd_writer.h"
#include "document/package/package.h"
#include "document/package/watchdog.h"
#include "services/files.h"

namespace {

Error unreadableDrawingError(const LayeredDrawing& drawing) {
  const bool isBlank = !drawing.layers.empty() && std::ranges::all_of(drawing.layers, &LayeredDrawing::Layer::isEmpty);
  return isBlank ? nothingToExportError() : damagedDrawingError();
}

std::optional<Error> exportComposite(const LayeredDrawing& drawing, LayeredDrawing::Paper paper, const QString& path) {
  const auto picture = flatPicture(drawing, paper);
  if (const auto* error = std::get_if<Error>(&picture)) return *error;
  if (!Watchdog::mayGoOn()) return cancelledError();
  return writePng(std::get<QImage>(picture), path);
}

// Hidden layers, too. Ends at the first error.
std::optional<Error> forEachPaintedLayer(const LayeredDrawing& drawing,
                                         const std::function<std::optional<Error>(size_t, const QImage&)>& use) {
  if (drawing.size.isEmpty()) return unreadableDrawingError(drawing);
  for (size_t i = 0; i < drawing.layers.size(); ++i) {
    if (drawing.layers[i].isEmpty()) continue;
    const QImage image = drawing.layers[i].image();
    if (image.isNull()) return unreadableDrawingError(drawing);
    if (auto error = use(i, image)) return error;
    if (!Watchdog::mayGoOn()) return cancelledError();
  }
  return {};
}

// What makes the picture, and nothing about who drew it from what.
QVariantMap makePackageProperties(const LayeredDrawing& drawing) {
  QVariantList layers;
  for (const LayeredDrawing::Layer& layer : drawing.layers) layers.append(layer.settings.properties());
  return {{"Version", "1.0"},
          {"Layers", layers},
          {"LayerIndex", drawing.properties.value("LayerIndex", 1)},
          {"Orientation", int(drawing.orientation)},
          {"Paper", drawing.properties.value("Paper", "Plain")},
          {"PaperColor", drawing.properties.value("PaperColor", QVariantList{255, 255, 255, 255})}};
}

}  // namespace

std::variant<QImage, Error> flatPicture(const LayeredDrawing& drawing, LayeredDrawing::Paper paper) {
  const auto image = drawing.composite(paper);
  if (!image) return unreadableDrawingError(drawing);
  return turnImage(*image, drawing.orientation);
}

std::optional<Error> writePng(const QImage& image, const QString& path) {
  const QByteArray file = encodePng(image.size(), bytesOf(image));
  if (file.isEmpty() || !Files::writeWhole(path, file)) return notWrittenError();
  return {};
}

std::optional<Error> exportFlatPng(const LayeredDrawing& drawing, const QString& path) {
  return exportComposite(drawing, LayeredDrawing::Paper::With, path);
}

std::optional<Error> exportTransparentPng(const LayeredDrawing& drawing, const QString& path) {
  return exportComposite(drawing, LayeredDrawing::Paper::Without, path);
}

std::optional<Error> exportPsd(const LayeredDrawing& drawing, const QString& path) {
  return exportPsd(drawing, path, std::make_shared<WriterPause>());
}

std::optional<Error> exportPsd(const LayeredDrawing& drawing, const QString& path, std::shared_ptr<WriterPause> pause) {
  PSDWriter writer(isQuarterTurn(drawing.orientation) ? drawing.size.transposed() : drawing.size, std::move(pause));
  const auto error = forEachPaintedLayer(drawing, [&](size_t i, const QImage& image) {
    const QImage fitted = image.scaled(drawing.size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    writer.addLayerWithImage(turnImage(fitted, drawing.orientation), QString("Layer %1").arg(i),
                             drawing.layers[i].settings);
    return std::nullopt;
  });
  return error ? error : writer.createPSDFile(path);
}

std::optional<Error> exportPackage(const LayeredDrawing& drawing, const QString& path) {
  PackageContents contents{.size = drawing.size, .layers{drawing.layers.size()}};
  Composite preview(drawing.size, Qt::white);
  const auto error = forEachPaintedLayer(drawing, [&](size_t i, const QImage& image) {
    contents.layers[i] = encodePng(image.size(), bytesOf(image));
    preview.add(image, drawing.layers[i].settings);
    return std::nullopt;
  });
  if (error) return error;
  contents.preview = {drawing.size, bytesOf(preview.image())};
  contents.properties = makePackageProperties(drawing);
  if (writePackage(path, encodePackage(std::move(contents)), Place::MustBeFree)) return notWrittenError();
  return {};
}

std::optional<Error> exportLayers(const LayeredDrawing& drawing, const QString& path) {
  const QString name = QFileInfo(path).fileName();
  auto error = forEachPaintedLayer(drawing, [&](size_t i, const QImage& image) {
    return writePng(turnImage(image, drawing.orientation), path + "/Layers/" + name + QString(" Layer %1.png").arg(i));
  });
  if (!error) error = exportFlatPng(drawing, path + '/' + name + " Flat.png");
  if (error) QDir(path).removeRecursively();
  return error;
}

QString exportName(const QString& package) {
  static const QRegularExpression numbered("^quillora (\\d{1,8})$", QRegularExpression::CaseInsensitiveOption);
  if (package.isEmpty()) return "Quillora 0";
  const QString name = QFileInfo(package).completeBaseName();
  const auto match = numbered.match(name);
  return match.hasMatch() ? QString("Quillora %1").arg(match.captured(1).toInt()) : name;
}
