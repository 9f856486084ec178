#include "document/drawing/quillora_document.h"

#include <QBuffer>
#include <QFileInfo>

#include "document/cloud/any_drive.h"
#include "document/cloud/cloud_drive.h"
#include "document/drawing/current_paper.h"
#include "document/drawing_host.h"
#include "document/engine_images.h"
#include "document/package/package_entries.h"
#include "engine/engine.h"
#include "services/app.h"

namespace {

struct CurrentDocument {
  Ref<QuilloraDocument> document;
  DrawingState withoutDocument;
};

constexpr int kSmallestPreview = 512;  // the thumbnail's width: below it the preview is taken at full size

int indexForComponents(const std::optional<QColor>& color) {
  if (!color) return -1;
  const Colors& palette = ColorPalettes::shared().currentColors();
  for (int i = 0; i < palette.size(); ++i)
    if (bytesOfColor(palette[i]) == bytesOfColor(*color)) return i;
  return -1;
}

// As they are chosen on the screen now.
void takeColorsInHand(DrawingState& state) {
  const auto& screen = drawingHost().screen;
  const Colors& palette = ColorPalettes::shared().currentColors();
  const int index = screen->currentColorIndex();
  if (const auto mixed = screen->mixingColor(0))
    state.color0 = mixed;
  else if (const auto picked = screen->pickedColor())
    state.color0 = picked;
  else if (index >= 0 && index < palette.size())
    state.color0 = palette[index];
  if (const auto mixed = screen->mixingColor(1)) state.color1 = mixed;
}

QByteArray jpegFile(const QImage& image) {
  QByteArray file;
  QBuffer buffer(&file);
  image.save(&buffer, "jpg", 100);
  return file;
}

void setEngineLayers(int count) {
  int missing = count - Engine_GetLayerCount();
  for (; missing > 0; --missing) Engine_AddLayer(0);
  for (; missing < 0; ++missing) Engine_DeleteLayer(1);
}

void sendSettings(const LayerList& layers) {
  for (int i = 0; i < int(layers.size()); ++i) {
    Engine_SetLayerOpacity(i, 1, float(layers[i].opacity / 100));
    Engine_SetLayerHidden(i, layers[i].hidden);
    Engine_SetLayerCompositingMode(i, int(layers[i].blendMode));
    Engine_SetLayerAlphaLocked(i, layers[i].alphaLocked);
  }
}

}  // namespace

void configureNumberOfLayers(int count) {
  drawingHost().layers->configureNumberOfLayers(count);
  setEngineLayers(count);
  runEngineFrame();
}

Ref<QuilloraDocument> QuilloraDocument::currentDocument() { return app().shared<CurrentDocument>().document; }

void QuilloraDocument::setCurrentDocument(const Ref<QuilloraDocument>& document) {
  auto& current = app().shared<CurrentDocument>();
  if (!document) current.withoutDocument = drawingOnCanvas();  // it is still there to be seen
  current.document = document;
}

DrawingState& drawingOnCanvas() {
  auto& current = app().shared<CurrentDocument>();
  return current.document ? current.document->state : current.withoutDocument;
}

QuilloraDocument::QuilloraDocument(const QString& path, QSizeF size)
    : state{.colors = ColorPalettes::defaultColors()}, path_(path), size_(size) {
  readDrawingColors();
  app().files.moved.connect(this, "follow", [this](const QString& from, const QString& to) {
    const bool wasMoved = stored_ && path_ == from;
    if (!wasMoved && !path_.startsWith(from + '/')) return;
    path_ = to + path_.mid(from.size());
    if (wasMoved) blank_.reset();  // and not just its folder
  });
}

QString QuilloraDocument::name() const { return QFileInfo(path_).fileName(); }

void QuilloraDocument::readDrawingColors() { takeColorsInHand(state); }

int QuilloraDocument::color0Index() const { return indexForComponents(state.color0); }
int QuilloraDocument::color1Index() const { return indexForComponents(state.color1); }

QSizeF QuilloraDocument::sizeOnCanvas() const { return size_.isEmpty() ? usualCanvasSize() : size_; }
double QuilloraDocument::documentWidth() const { return sizeOnCanvas().width(); }
double QuilloraDocument::documentHeight() const { return sizeOnCanvas().height(); }

void QuilloraDocument::addCommunityParent(const QImage& image, const QString& record, const QString& user) {
  state.communityParentImageID = record;
  state.communityParentUserID = user;
  state.isParentPreviewVisible = true;
  package_.parent = jpegFile(image);
  drawingHost().screen->originalDidChange();
}

QImage QuilloraDocument::thumbImage() const { return QImage::fromData(package_.thumbnail); }
QImage QuilloraDocument::previewImage() const { return QImage::fromData(package_.preview); }

void QuilloraDocument::loadFromContents(DrawingPackage package) {
  package_ = std::move(package);
  size_ = package_.size();
  modifiedLayers.clear();
}

void QuilloraDocument::loadDocumentImages(const LayerLoader::Layers& pictures, const DrawingState* tools) {
  configureNumberOfLayers(std::max(1, int(package_.layers.size())));
  state.read(package_.properties);
  if (tools) state.takeToolsOf(*tools);
  const int layer = std::exchange(state.currentLayerIndex, 0);  // the engine's, until the bridge chooses the other
  CurrentPaper::shared().setPaper(false);
  announceCurrentColors(this);

  for (int i = 0; i < int(pictures.size()); ++i) {
    const QByteArray& file = package_.layers[size_t(i)];
    if (pictures[size_t(i)])
      Engine_SetLayerPicture(i, pictures[size_t(i)]);
    else if (!file.isEmpty())  // the engine fits it, and unpacks one after the other where memory is short
      Engine_SetLayerBasePNG(i, makeBytes(file.data(), size_t(file.size())), {});
  }
  runEngineFrame();
  sendSettings(state.layers);
  Engine_ResetUndoStack();
  runEngineFrame();
  modifiedLayers.clear();
  state.stackedEvents = 0;
  selectCanvasLayer(layer);
  unchanged_ = stateToSave();
}

// Choosing a colour is a change, too: otherwise the drawing would come back with the colour of its last stroke.
DrawingState QuilloraDocument::stateToSave() const {
  DrawingState now = state;
  takeColorsInHand(now);
  now.colors = ColorPalettes::shared().currentColors();
  return now;
}

bool QuilloraDocument::hasChanges() const {
  if (currentDocument().get() != this) return false;
  if (hasNewPicture()) return true;
  if (!stored_) return blank_ && !isBlank();
  return stateToSave() != unchanged_ && !hasGone() && !wasChangedElsewhere() && !isProtected();
}

bool QuilloraDocument::hasNewPicture() const {
  if (!modifiedLayers.empty() || !beingRead_.empty() || Engine_NeedsDrying() || Engine_HasSticker()) return true;
  if (!stored_) return !package_.layers.empty();  // a copy of a damaged drawing, not written yet
  return !unchanged_ || !state.hasPictureOf(*unchanged_);
}

bool QuilloraDocument::isBlank() const {
  if (!blank_ || currentDocument().get() != this || hasNewPicture()) return false;
  DrawingState now = stateToSave();
  now.documentOrientation = blank_->documentOrientation;  // the device's
  now.color0 = blank_->color0;                            // of the brush in hand
  now.color1 = blank_->color1;
  return now == *blank_;
}

// What was read of a layer that has changed since is out of date.
void QuilloraDocument::followChanges() {
  if (!modifiedLayers.empty()) blank_.reset();
  for (const int layer : modifiedLayers) reader_.layerChanged(layer);
  beingRead_.merge(std::exchange(modifiedLayers, {}));
}

bool QuilloraDocument::readNextPart() {
  if (currentDocument().get() != this) return false;
  followChanges();
  const bool looksOther = unchanged_ && !state.hasPictureOf(*unchanged_);  // that changes the preview, too
  return (looksOther || !beingRead_.empty()) && reader_.readNext(beingRead_, sizeOnCanvas().toSize());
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
  beingSaved_.isPicture = !stored_ || hasNewPicture();

  dryCanvas();
  readDrawingColors();
  if (auto error = readPixels(contents)) return *error;
  state.strockCount += std::exchange(state.stackedEvents, 0);
  beingSaved_.state = stateToSave();
  beingSaved_.state->writeTo(contents.properties);
  return contents;
}

std::optional<Error> QuilloraDocument::readPixels(PackageContents& contents) {
  // First whatever is under way, so that the layers it changes are known.
  if (Engine_RequestFlush()) runEngineFrame();
  followChanges();
  const int count = int(state.layers.size());
  contents.layers.resize(size_t(count));
  std::set<int> wanted;
  for (int i = 0; i < count; ++i) {
    auto* file = std::get_if<QByteArray>(&contents.layers[size_t(i)]);
    if (beingRead_.contains(i) || !file || file->isEmpty()) wanted.insert(i);
  }
  if (beingRead_.empty() && unchanged_ && state.hasPictureOf(*unchanged_) && !contents.thumbnailFile.isEmpty() &&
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
  for (int i : wanted) {
    if (const Bytes read = reader_.take(i)) {
      answers->layers[i] = read;
      continue;
    }
    Engine_GetLayerCurrentRawData(
        i, hostAnswer("onLayerRawDataReady", [answers](int layer, Bytes rgba) { answers->layers[layer] = rgba; }),
        width, height, 0);
  }
  reader_ = {};
  Engine_GetPreviewRawDataWithChecker(
      hostAnswer("onPreviewRawDataReady", [answers](Bytes rgba) { answers->preview = rgba; }),
      contents.preview.size.width(), contents.preview.size.height(), 0);
  Engine_RequestFlush();
  runEngineFrame();
  if (answers->layers.size() != wanted.size())
    return Error{"Quillora", EAGAIN, "The drawing couldn't be read from the canvas, so it wasn't saved."};

  for (auto& [layer, pixels] : answers->layers) contents.layers[size_t(layer)] = pixels;
  contents.preview.pixels = answers->preview;
  beingSaved_.modifiedLayers = std::exchange(beingRead_, {});
  return {};
}

void QuilloraDocument::wasSaved(DrawingPackage package) {
  package_ = std::move(package);
  if (size_.isEmpty()) size_ = package_.size();
  stored_ = true;
  leftBehind_.clear();
  unchanged_ = std::exchange(beingSaved_, {}).state;
  updateStamp();
}

void QuilloraDocument::wasNotSaved() { modifiedLayers.merge(beingSaved_.modifiedLayers); }

std::optional<QVariantMap> QuilloraDocument::toolsBeingSaved() const {
  return beingSaved_.isPicture || !beingSaved_.state ? std::nullopt : std::optional(beingSaved_.state->tools());
}

void QuilloraDocument::wasTurned(Orientation orientation) {
  blank_.reset();
  state.documentOrientation = orientation;
  if (unchanged_) unchanged_->documentOrientation = orientation;
  package_.properties["Orientation"] = int(orientation);
  updateStamp();
}

bool QuilloraDocument::hasGone() const { return cloudDrive().contains(path_) && !cloudDrive().drawing(path_); }

bool QuilloraDocument::isIn(const QString& package) const {
  return path_ == package && (stored_ || !existsOnAnyDrive(package));
}

bool QuilloraDocument::wasChangedElsewhere() const {
  if (cloudDrive().contains(path_)) {
    const CloudDrawing* const there = cloudDrive().drawing(path_);
    return stored_ && there && there->head.lineage.id() != lineage.id();
  }
  return stored_ && QFileInfo::exists(path_) && !isPackageAt(path_) && !isLeftover(path_);
}

bool QuilloraDocument::isProtected() const {
  const QFileInfo package(path_);
  return stored_ && !cloudDrive().contains(path_) && package.isDir() && !package.isWritable();
}

bool QuilloraDocument::wasFollowed() const {
  const CloudDrawing* const there = cloudDrive().drawing(path_);
  return stored_ && there && there->head.lineage.id() != lineage.id() && there->head.lineage.ids.contains(lineage.id());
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
  leftBehind_ = lineage.id();
  path_ = path;
  lineage = {};
  stored_ = false;
}

QString QuilloraDocument::versionLeftBehind(const DrawingPackage& package) const {
  const bool isSame = package.layers == package_.layers && unchanged_ && beingSaved_.state &&
                      beingSaved_.state->hasPictureOf(*unchanged_);
  return isSame ? leftBehind_ : QString();
}
