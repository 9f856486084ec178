#include "document/drawing/quillora_document.h"

#include <QBuffer>
#include <QFileInfo>

#include "document/cloud/cloud_drive.h"
#include "document/drawing/current_paper.h"
#include "document/drawing_host.h"
#include "engine/engine.h"
#include "services/app.h"

namespace {

struct CurrentDocument {
  Ref<QuilloraDocument> document;
};

constexpr int kStrokesOfOldDrawings = 16;  // they weren't counted
constexpr int kSmallestPreview = 512;      // the thumbnail's width: below it the preview is taken at full size

QVariantList numbersOfColor(const QColor& c) {
  return {double(c.redF()), double(c.greenF()), double(c.blueF()), double(c.alphaF())};
}

std::optional<QColor> colorFromNumbers(const QVariant& value) {
  QVariantList numbers = value.toList();
  if (numbers.size() < 4) return {};
  auto component = [&](int i) { return std::clamp(numbers[i].toFloat(), 0.f, 1.f); };
  return QColor::fromRgbF(component(0), component(1), component(2), component(3));
}

int indexForComponents(const std::optional<QColor>& color) {
  if (!color) return -1;
  const Colors& palette = ColorPalettes::shared().currentColors();
  for (int i = 0; i < palette.size(); ++i)
    if (bytesOfColor(palette[i]) == bytesOfColor(*color)) return i;
  return -1;
}

QByteArray jpegFile(const QImage& image) {
  QByteArray file;
  QBuffer buffer(&file);
  image.save(&buffer, "jpg", 100);
  return file;
}

// Whether the previews differ though no layer was painted on: it may be hidden or gone, or lie on other paper.
bool looksDifferent(const QVariantMap& a, const QVariantMap& b) {
  return a["Layers"] != b["Layers"] || a["Paper"] != b["Paper"] || a["PaperColor"] != b["PaperColor"];
}

void setEngineLayers(int count) {
  int missing = count - Engine_GetLayerCount();
  for (; missing > 0; --missing) Engine_AddLayer(0);
  for (; missing < 0; ++missing) Engine_DeleteLayer(1);
}

// The paper as the package tells it; whole numbers or reals, by writer.
void showPaper(const QVariantMap& properties) {
  CurrentPaper& paper = CurrentPaper::shared();
  paper.setPaperName(properties.value("Paper").toString());
  QColor color = colorFromBytes(properties.value("PaperColor").toList());
  paper.paperColor = {color.redF(), color.greenF(), color.blueF(), 1};
  paper.setPaper(false);
}

}  // namespace

void configureNumberOfLayers(int count) {
  drawingHost().layers->configureNumberOfLayers(count);
  setEngineLayers(count);
  drawingHost().canvas->display();
}

Ref<QuilloraDocument> QuilloraDocument::currentDocument() { return app().shared<CurrentDocument>().document; }

void QuilloraDocument::setCurrentDocument(const Ref<QuilloraDocument>& document) {
  app().shared<CurrentDocument>().document = document;
}

QuilloraDocument::QuilloraDocument(const QString& path, QSizeF size)
    : colors(ColorPalettes::defaultColors()), path_(path), size_(size) {
  readDrawingColors();
  app().files.moved.connect(this, "follow", [this](const QString& from, const QString& to) {
    if (path_ == from || path_.startsWith(from + '/')) path_ = to + path_.mid(from.size());
  });
}

QString QuilloraDocument::name() const { return QFileInfo(path_).fileName(); }

std::optional<QColor> QuilloraDocument::drawingColor(int which) const {
  auto& screen = drawingHost().screen;
  if (auto mixed = screen->mixingColor(which)) return mixed;
  if (which == 1) return color1;
  if (auto picked = screen->pickedColor()) return picked;
  const Colors& palette = ColorPalettes::shared().currentColors();
  const int index = screen->currentColorIndex();
  return index >= 0 && index < palette.size() ? palette[index] : color0;
}

void QuilloraDocument::readDrawingColors() {
  color0 = drawingColor(0);
  color1 = drawingColor(1);
}

int QuilloraDocument::color0Index() const { return indexForComponents(color0); }
int QuilloraDocument::color1Index() const { return indexForComponents(color1); }

double QuilloraDocument::documentWidth() const {
  return size_.isEmpty() ? drawingHost().canvas->drawableSize().width() : size_.width();
}
double QuilloraDocument::documentHeight() const {
  return size_.isEmpty() ? drawingHost().canvas->drawableSize().height() : size_.height();
}

void QuilloraDocument::addCommunityParent(const QImage& image, const QString& record, const QString& user) {
  communityParentImageID = record;
  communityParentUserID = user;
  package_.parent = jpegFile(image);
}

QImage QuilloraDocument::communityParentImage() const { return QImage::fromData(package_.parent); }
QImage QuilloraDocument::thumbImage() const { return QImage::fromData(package_.thumbnail); }
QImage QuilloraDocument::previewImage() const { return QImage::fromData(package_.preview); }

int QuilloraDocument::defaultLayerIndex() const {
  int top = std::max(0, int(package_.properties.value("Layers").toList().size()) - 1);
  return std::clamp(package_.properties.value("LayerIndex", top).toInt(), 0, top);
}

void QuilloraDocument::loadFromContents(DrawingPackage package) {
  package_ = std::move(package);
  size_ = package_.size();
  modifiedLayers.clear();
}

void QuilloraDocument::loadDocumentImages(const std::vector<Picture>& pictures) {
  auto& layers = drawingHost().layers;
  auto& canvas = drawingHost().canvas;
  const QVariantMap& properties = package_.properties;
  const QVariantList infos = properties.value("Layers").toList();
  configureNumberOfLayers(std::max(1, int(infos.size())));

  documentOrientation = orientationFromNumber(properties.value("Orientation").toInt());
  showPaper(properties);
  if (properties.contains("Colors")) {
    colors.emplace();
    for (const QVariant& color : properties.value("Colors").toList().mid(0, kMostColors))
      colors->append(colorFromBytes(color.toList()));
  }
  if (auto color = colorFromNumbers(properties.value("Color0"))) color0 = color;
  if (auto color = colorFromNumbers(properties.value("Color1"))) color1 = color;
  announceCurrentColors(this);

  for (int i = 0; i < int(pictures.size()); ++i) {
    const Picture& picture = pictures[size_t(i)];
    if (!picture.pixels) continue;
    if (picture.size == size_.toSize())
      Engine_SetLayerBaseRawData(i, picture.pixels, {});
    else  // the engine fits it
      Engine_SetLayerBasePNG(i, makeBytes(package_.layers[size_t(i)].data(), size_t(package_.layers[size_t(i)].size())),
                             {});
  }
  canvas->display();

  if (!infos.isEmpty() && infos[0].toMap().contains("File")) {
    for (int i = 0; i < infos.size(); ++i) {
      QVariantMap info = infos[i].toMap();
      layers->setLayerOpacity(std::clamp(info.value("Opacity").toDouble(), 0.0, 100.0), i, true, false);
      layers->setLayerHidden(info.value("Hidden").toBool(), i, false);
      layers->setLayerBlendMode(BlendMode(info.value("CompositingMode").toInt()), i, false);
      layers->setLayerAlphaLocked(info.value("AlphaLocked").toBool(), i, false);
    }
  }
  Engine_ResetUndoStack();
  canvas->display();
  modifiedLayers.clear();
  layers->setStackedEvents(0);

  QVariantMap parent = properties.value("CommunityParent").toMap();
  communityParentUserID = parent.value("CommunityParentUserId").toString();
  communityParentImageID = parent.value("CommunityParentImageID").toString();
  isParentPreviewVisible = parent.value("CommunityParentViewVisible").toBool();
  strockCount = std::max(0LL, properties.value("DocumentStrokeCounter", kStrokesOfOldDrawings).toLongLong());
  isUsingImportedPhoto = properties.contains("QuilloraDocumentIsUsingPhotoImport");
  layers->setCurrentLayerIndex(defaultLayerIndex());
  unchanged_ = currentProperties();
}

QVariantMap QuilloraDocument::currentProperties() const {
  const auto& layers = drawingHost().layers;
  QVariantMap properties = package_.properties;  // keys that we don't know stay
  QVariantList infos;
  for (int i = 0; i < layers->numberOfLayers(); ++i)
    infos.append(QVariantMap{{"Opacity", layers->layerOpacityAtIndex(i)},
                             {"Hidden", layers->isLayerHiddenAtIndex(i)},
                             {"CompositingMode", int(layers->layerBlendModeAtIndex(i))},
                             {"AlphaLocked", layers->isLayerAlphaLockedAtIndex(i)}});
  properties["Layers"] = infos;

  QVariantList palette;
  for (const QColor& color : ColorPalettes::shared().currentColors()) palette.append(QVariant(bytesOfColor(color)));
  properties["Colors"] = palette;
  // Choosing a colour is a change, too: otherwise the drawing would come back with the colour of its last stroke.
  if (auto color = drawingColor(0)) properties["Color0"] = numbersOfColor(*color);
  if (auto color = drawingColor(1)) properties["Color1"] = numbersOfColor(*color);

  const CurrentPaper& paper = CurrentPaper::shared();
  properties["Version"] = "2.0";
  properties["Orientation"] = int(documentOrientation);
  properties["Paper"] = paper.paperName().isEmpty() ? "Plain" : paper.paperName();
  properties["PaperColor"] = QVariantList{byteOfComponent(paper.paperColor[0]), byteOfComponent(paper.paperColor[1]),
                                          byteOfComponent(paper.paperColor[2]), 255};
  properties["LayerIndex"] = layers->currentLayerIndex();

  if (!package_.parent.isEmpty()) {
    QVariantMap parent{{"CommunityParentFile", "Parent.jpg"}, {"CommunityParentViewVisible", isParentPreviewVisible}};
    if (!communityParentUserID.isEmpty()) parent["CommunityParentUserId"] = communityParentUserID;
    if (!communityParentImageID.isEmpty()) parent["CommunityParentImageID"] = communityParentImageID;
    properties["CommunityParent"] = parent;
  }
  properties["DocumentStrokeCounter"] = strockCount;
  if (isUsingImportedPhoto) properties["QuilloraDocumentIsUsingPhotoImport"] = true;
  return properties;
}

bool QuilloraDocument::hasChanges() const {
  if (currentDocument().get() != this) return false;
  if (!modifiedLayers.empty() || Engine_NeedsDrying() || Engine_HasSticker()) return true;
  if (!stored_) return !package_.layers.empty();  // a copy of a damaged drawing, not written yet
  return currentProperties() != unchanged_;
}

std::variant<PackageContents, Error> QuilloraDocument::prepareContents() {
  PackageContents contents;
  contents.size = size_.toSize();
  contents.parent = package_.parent;
  contents.thumbnailFile = package_.thumbnail;
  contents.previewFile = package_.preview;
  contents.properties = package_.properties;
  contents.layers.assign(package_.layers.begin(), package_.layers.end());
  beingSaved_ = {};
  if (currentDocument().get() != this) return contents;

  drawingHost().layers->dryIfNeeded();
  readDrawingColors();
  if (auto error = readPixels(contents)) return *error;
  strockCount = std::max(0LL, strockCount + drawingHost().layers->stackedEvents());
  drawingHost().layers->setStackedEvents(0);
  contents.properties = beingSaved_.properties = currentProperties();
  return contents;
}

std::optional<Error> QuilloraDocument::readPixels(PackageContents& contents) {
  // First whatever is under way, so that the layers it changes are known.
  if (Engine_RequestFlush()) drawingHost().canvas->display();
  int count = drawingHost().layers->numberOfLayers();
  contents.layers.resize(size_t(count));
  std::set<int> wanted;
  for (int i = 0; i < count; ++i) {
    auto* file = std::get_if<QByteArray>(&contents.layers[size_t(i)]);
    if (modifiedLayers.contains(i) || !file || file->isEmpty()) wanted.insert(i);
  }
  if (modifiedLayers.empty() && !looksDifferent(currentProperties(), unchanged_) && !contents.thumbnailFile.isEmpty() &&
      !contents.previewFile.isEmpty())
    return {};  // nothing was painted, and an empty layer is still empty

  int width = int(documentWidth()), height = int(documentHeight());
  contents.size = {width, height};
  contents.preview.size = width / 2 >= kSmallestPreview ? QSize(width / 2, height / 2) : contents.size;

  // The answers come during display(). Should they not, a later one must find nothing to write into.
  struct Answers {
    std::map<int, Bytes> layers;
    Bytes preview;
  };
  auto answers = std::make_shared<Answers>();
  for (int i : wanted)
    Engine_GetLayerCurrentRawData(
        i, hostAnswer("onLayerRawDataReady", [answers](int layer, Bytes rgba) { answers->layers[layer] = rgba; }),
        width, height, 0);
  Engine_GetPreviewRawDataWithChecker(
      hostAnswer("onPreviewRawDataReady", [answers](Bytes rgba) { answers->preview = rgba; }),
      contents.preview.size.width(), contents.preview.size.height(), 0);
  Engine_RequestFlush();
  drawingHost().canvas->display();
  if (answers->layers.size() != wanted.size())
    return Error{"Quillora", EAGAIN, "The drawing couldn't be read from the canvas, so it wasn't saved."};

  for (auto& [layer, pixels] : answers->layers) contents.layers[size_t(layer)] = pixels;
  contents.preview.pixels = answers->preview;
  beingSaved_.modifiedLayers = std::exchange(modifiedLayers, {});
  return {};
}

void QuilloraDocument::wasSaved(DrawingPackage package) {
  package_ = std::move(package);
  if (size_.isEmpty()) size_ = package_.size();
  stored_ = true;
  unchanged_ = std::exchange(beingSaved_, {}).properties;
  updateStamp();
}

void QuilloraDocument::wasNotSaved() { modifiedLayers.merge(beingSaved_.modifiedLayers); }

void QuilloraDocument::wasTurned(Orientation orientation) {
  documentOrientation = orientation;
  package_.properties["Orientation"] = unchanged_["Orientation"] = int(orientation);
  updateStamp();
}

bool QuilloraDocument::wasChangedElsewhere() const {
  if (cloudDrive().contains(path_)) {
    const CloudDrawing* const there = cloudDrive().drawing(path_);
    return stored_ && there && there->head.lineage.id() != lineage.id();
  }
  return stored_ && QFileInfo::exists(path_) && !isPackageAt(path_);
}

void QuilloraDocument::updateStamp() {
  stamp_ = cloudDrive().contains(path_) ? lineage.id().toLatin1() : packageStamp(path_);
}

void QuilloraDocument::wasTransferred(const QByteArray& original, const Lineage& now) {
  if (original != stamp_) return;  // somebody else's later save went that way, and the canvas must not replace it
  lineage = now;
  updateStamp();
}

void QuilloraDocument::startAnewAt(const QString& path) {
  path_ = path;
  lineage = {};
  stored_ = false;
}
