#include "document/folders/old_format.h"

#include <QDir>
#include <QRegularExpression>
#include <set>

#include "document/engine_images.h"
#include "document/folders/folder_names.h"
#include "document/formats/file_errors.h"
#include "document/package/composite.h"
#include "document/package/package.h"
#include "services/app.h"
#include "services/logical_screen.h"

namespace {

constexpr int kLayers = 4;

// Where the list has each setting, and how long it is when it has that group.
struct Entries {
  int hidden, blendMode, opacity, lengthWithLayer;
};
constexpr Entries kUpperLayers[] = {{0, 2, 11, 4}, {1, 3, 12, 4}, {8, 9, 13, 10}};
constexpr int kPaper = 4, kPaperColor = 5, kCurrentLayer = 14;
constexpr int kLengthWithPaper = 8, kLengthWithOpacities = 14;

QString eightDigits(int number) { return QString("%1").arg(number, 8, 10, QChar('0')); }

// Raw rows begin at the bottom, and the paper's fourth bytes mean nothing.
QImage rawLayer(const QByteArray& bytes, int layer, const QList<QSize>& sizes) {
  for (const QSize size : sizes) {
    if (qint64(size.width()) * size.height() * 4 != bytes.size() || bytes.isEmpty()) continue;
    QImage image = QImage(reinterpret_cast<const uchar*>(bytes.constData()), size.width(), size.height(),
                          QImage::Format_RGBA8888_Premultiplied)
                       .copy()
                       .mirrored();
    uchar* pixels = image.bits();
    if (layer == 0)
      for (qsizetype alpha = 3; alpha < image.sizeInBytes(); alpha += 4) pixels[alpha] = 255;
    return image;
  }
  return {};
}

// A null picture for a layer without a file; none for one that can't be read.
std::optional<QImage> readLayer(const OldDrawing& drawing, int layer, const QList<QSize>& rawSizes) {
  const QString png = drawing.layerFile(layer, "png"), raw = drawing.layerFile(layer, "bytes");
  const bool isPng = QFileInfo::exists(png);
  if (!isPng && !QFileInfo::exists(raw)) return QImage();
  const QByteArray bytes = readPackageEntry(isPng ? png : raw);
  if (const auto picture = decodePng(bytes)) return imageWithPixels(picture->pixels, picture->size);
  const QImage image = isPng ? QImage() : rawLayer(bytes, layer, rawSizes);
  return image.isNull() ? std::nullopt : std::optional(image);
}

QString freePackage(const OldDrawing& drawing) {
  qint64 number = drawing.number;
  while (QFileInfo::exists(drawing.folder + '/' + drawingName(number))) ++number;
  return drawing.folder + '/' + drawingName(number);
}

struct Layers {
  std::vector<QImage> images;  // null: empty, or unreadable
  QSize size;
  bool areAll = true;  // none is unreadable
};

Layers readLayers(const OldDrawing& drawing, const QList<QSize>& rawSizes) {
  Layers layers;
  for (int layer = 0; layer < kLayers; ++layer) {
    const auto image = readLayer(drawing, layer, QList{layers.size} + rawSizes);
    layers.areAll = layers.areAll && image;
    layers.images.push_back(image.value_or(QImage()));
    if (layers.size.isEmpty()) layers.size = layers.images.back().size();
  }
  return layers;
}

std::optional<Error> writeAsPackage(const OldDrawing& drawing, Layers layers, const QVariantList& parameters,
                                    const Files& files) {
  PackageContents contents{.properties = propertiesOfOldDrawing(parameters), .size = layers.size};
  Composite preview(contents.size, Qt::white);
  // Without a paper the other layers' settings wouldn't count.
  if (layers.images[0].isNull()) layers.images[0] = preview.image();
  const QVariantList settings = contents.properties["Layers"].toList();
  for (int layer = 0; const QImage& image : layers.images) {
    contents.layers.push_back(encodePng(image.size(), bytesOf(image)));
    preview.add(image, LayerSettings::fromProperties(settings[layer++].toMap()));
  }
  contents.preview = {contents.size, bytesOf(preview.image())};
  const QString package = freePackage(drawing);
  if (auto error = writePackage(package, encodePackage(std::move(contents)), Place::MustBeFree)) return error;
  if (const QDateTime created = files.created(drawing.layerFile(0, "png")); created.isValid())
    files.setCreated(package, created);
  return {};
}

}  // namespace

QString OldDrawing::description() const { return "IMG_" + eightDigits(number) + ".xml"; }
QString OldDrawing::thumbnailName() const { return "THB_" + eightDigits(number) + ".png"; }
QString OldDrawing::convertedMark() const { return folder + "/.IMG_" + eightDigits(number) + ".converted"; }
QString OldDrawing::repairedMark() const { return folder + "/.IMG_" + eightDigits(number) + ".repaired"; }

QString OldDrawing::layerFile(int layer, const QString& ending) const {
  return folder + "/IMG_" + eightDigits(number) + "-current" + (layer > 0 ? QString::number(layer) : "") + '.' + ending;
}

std::vector<OldDrawing> oldDrawingsIn(const QString& folder) {
  static const QRegularExpression layerName(R"(^IMG_(\d{8})-current[1-3]?\.(png|bytes)$)");
  std::set<int> numbers;
  for (const QString& name : QDir(folder).entryList({"IMG_*"}, QDir::Files | QDir::NoSymLinks)) {
    const auto match = layerName.match(name);
    if (!match.hasMatch()) continue;
    const OldDrawing drawing{folder, match.captured(1).toInt()};
    if (name.endsWith("png") || !QFileInfo::exists(drawing.convertedMark())) numbers.insert(drawing.number);
  }
  std::vector<OldDrawing> drawings;
  for (const int number : numbers) drawings.push_back({folder, number});
  return drawings;
}

bool isLeftOfConversion(const QString& file) {
  const QFileInfo info(file);
  const OldDrawing drawing{info.path(), info.fileName().mid(4, 8).toInt()};
  return info.suffix() != "png" && QFileInfo::exists(drawing.convertedMark());
}

bool isDrawingValid(const QString& description, const QStringList& files) {
  const OldDrawing drawing{.number = int(drawingNumber(description).value_or(-1))};
  for (int layer = 0; layer < kLayers; ++layer)
    for (const char* ending : {"png", "bytes"})
      if (files.contains(QFileInfo(drawing.layerFile(layer, ending)).fileName())) return true;
  return false;
}

QVariantList parametersForDrawing(const QString& description) {
  QVariantList parameters = app().defaults.value(description).toList();
  if (parameters.isEmpty() || parameters.size() >= kLengthWithOpacities) return parameters;
  if (parameters.size() < kLengthWithPaper) parameters += {"null", 1.0, 1.0, 1.0};
  if (parameters.size() < kUpperLayers[2].lengthWithLayer) parameters += {false, 0};
  return parameters + QVariantList{false, 100.0, 100.0, 100.0};
}

QVariantMap propertiesOfOldDrawing(const QVariantList& parameters) {
  QVariantList layers{LayerSettings().properties()};
  for (const Entries& at : kUpperLayers) {
    LayerSettings settings;
    if (parameters.size() >= at.lengthWithLayer) {
      settings.hidden = parameters[at.hidden].toBool();
      settings.blendMode = BlendMode(parameters[at.blendMode].toInt());
    }
    if (parameters.size() >= kLengthWithOpacities)
      settings.opacity = qBound(0.0, parameters[at.opacity].toDouble(), 1.0) * 100;
    layers.append(settings.properties());
  }
  QString paper = "finegrain.paper.png";
  QVariantList color{255, 255, 255, 255};
  if (parameters.size() >= kLengthWithPaper) {
    paper = parameters[kPaper] == "null" ? "Plain" : parameters[kPaper].toString();
    for (int i = 0; i < 3; ++i) color[i] = int(qBound(0.0, parameters[kPaperColor + i].toDouble(), 1.0) * 255);
  }
  return {{"LayerIndex", parameters.value(kCurrentLayer, 1).toInt()},
          {"Layers", layers},
          {"Orientation", 0},
          {"Paper", paper},
          {"PaperColor", color},
          {"Version", "2.0"}};
}

QList<QSize> oldCanvasSizes() {
  const Device& device = app().device;
  const QSizeF scene = sceneOf(device);
  return {(scene * device.scale).toSize(), scene.toSize(), (scene * 2).toSize()};
}

QImage flattenOldDrawing(const OldDrawing& drawing, const QVariantList& parameters, const QList<QSize>& rawSizes) {
  const QVariantList settings = propertiesOfOldDrawing(parameters).value("Layers").toList();
  const Layers layers = readLayers(drawing, rawSizes);
  if (layers.size.isEmpty()) return {};
  Composite flat(layers.size, Qt::white);
  for (int layer = 0; const QImage& image : layers.images)
    flat.add(image, LayerSettings::fromProperties(settings[layer++].toMap()));
  return flat.image();
}

std::optional<Error> moveOldFormatFile(const OldDrawing& drawing, const QVariantList& parameters,
                                       const QList<QSize>& rawSizes, const Files& files) {
  const Layers layers = readLayers(drawing, rawSizes);
  if (!layers.areAll) return damagedError();
  if (layers.size.isEmpty()) return unreadableError();
  if (auto error = writeAsPackage(drawing, layers, parameters, files)) return error;
  for (int layer = 0; layer < kLayers; ++layer) {
    if (QFileInfo::exists(drawing.layerFile(layer, "bytes"))) files.write(drawing.convertedMark(), {});
    files.remove(drawing.layerFile(layer, "png"));
  }
  files.remove(files.caches + '/' + drawing.thumbnailName());
  return {};
}

bool rescueOldDrawing(const OldDrawing& drawing, const QVariantList& parameters, const QList<QSize>& rawSizes,
                      const Files& files) {
  const Layers layers = readLayers(drawing, rawSizes);
  if (layers.areAll && !layers.size.isEmpty()) return !moveOldFormatFile(drawing, parameters, rawSizes, files);
  if (!layers.size.isEmpty() && writeAsPackage(drawing, layers, parameters, files)) return false;
  return files.write(drawing.repairedMark(), {});
}
