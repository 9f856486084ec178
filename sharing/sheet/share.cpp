#include "sharing/sheet/share.h"

#include <QDir>

#include "document/cloud/cloud_drive.h"
#include "document/drawing/image_loader.h"
#include "document/drawing/quillora_document.h"
#include "document/drawing_host.h"
#include "document/formats/file_errors.h"
#include "document/package/desktop_thumbnail.h"
#include "document/package/package.h"
#include "services/app.h"

namespace {

constexpr int kThumbnailSide = 256;  // pixels

QImage thumbnailOf(const QString& package) {
  return cloudDrive().contains(package) ? QImage() : uprightThumbnail(package);
}

QString folderNameOf(const Share& share) {
  if (share.kind == Share::Kind::Drawing) return {};
  const QString title = share.kind == Share::Kind::Folder ? Files::plainName(share.title) : QString();
  return title.isEmpty() ? "Quillora Export" : title;
}

// The flat picture is the engine's own, so it is the one on the screen to the bit.
void readCanvas(ExportFormat format, const std::function<void(LayeredDrawing)>& done) {
  if (format.write != exportFlatPng) return QuilloraImageLoader::imageLoaderWithLayers(done);
  const QImage picture = QuilloraImageLoader::imageLoaderWithPreview();
  done({.size = picture.size(), .layers = {{.pixels = picture}}});
}

}  // namespace

Share Share::ofCanvas() {
  const auto document = QuilloraDocument::currentDocument();
  const QString package = document && document->isStored() && !document->coloringPage ? document->fileURL() : QString();
  const QSizeF size = drawingHost().canvas->documentSize().scaled(kThumbnailSide, kThumbnailSide, Qt::KeepAspectRatio);
  return {.title = exportName(package),
          .thumbnail = QuilloraImageLoader::imageLoaderWithPreview(size.toSize()),
          .drawings = {{exportName(package), package, true}}};
}

Share Share::ofPackage(const QString& package) {
  return {
      .title = exportName(package), .thumbnail = thumbnailOf(package), .drawings = {{exportName(package), package}}};
}

Share Share::ofSeveral(Kind kind, const QString& title, const std::vector<Drawing>& drawings) {
  return {kind, title, drawings.empty() ? QImage() : thumbnailOf(drawings.back().package), drawings};
}

bool Share::isPossible(const QString& package) {
  if (!cloudDrive().contains(package)) return !LayeredDrawing::ofPackage(package).size.isEmpty();
  const CloudDrawing* const listed = cloudDrive().drawing(package);
  return listed && listed->head.isWhole && cloudDrive().listing().isReachable;
}

void Share::withThumbnail(const std::function<void(const QImage&)>& use) const {
  if (!thumbnail.isNull() || drawings.empty() || !cloudDrive().contains(drawings.back().package)) return use(thumbnail);
  const auto picture = std::make_shared<QImage>();
  cloudDrive().read([picture, package = drawings.back().package] { *picture = uprightThumbnail(package); },
                    [picture, use] { use(*picture); });
}

void Exported::discard() const {
  loop().work(Priority::Low, [files = &app().files, scratch = QFileInfo(path).path()] { files->remove(scratch); });
}

void exportShare(const Share& share, ExportFormat format, std::function<void(std::optional<Exported>)> done,
                 const Waiting& waiting, FinishExport finish) {
  for (const Share::Drawing& drawing : share.drawings) {
    if (drawing.isOnCanvas || !cloudDrive().contains(drawing.package) || Share::isPossible(drawing.package)) continue;
    waiting.end();
    tellError(cloudDrive().listing().isReachable ? notArrivedError() : fileError("The cloud folder can't be reached."));
    return done({});
  }
  const auto exported = std::make_shared<Exported>();
  const auto write = [=, drawings = share.drawings, folder = folderNameOf(share),
                      files = &app().files](const LayeredDrawing& canvas) -> std::optional<Error> {
    const QString scratch = files->scratch(), place = QDir::cleanPath(scratch + '/' + folder);
    if (scratch.isEmpty() || !QDir().mkpath(place)) return notWrittenError();
    std::optional<Error> error = drawings.empty() ? std::optional(nothingToExportError()) : std::nullopt;
    for (auto drawing = drawings.begin(); drawing != drawings.end() && !error; ++drawing) {
      exported->files.append(place + '/' + drawing->name + format.ending);
      error = format.write(drawing->isOnCanvas ? canvas : LayeredDrawing::ofPackage(drawing->package),
                           exported->files.last());
    }
    exported->path = folder.isEmpty() ? exported->files.value(0) : place;
    if (!error && finish) error = finish(*exported);
    if (error) files->remove(scratch);
    return error;
  };
  const auto start = [=](const LayeredDrawing& canvas) {
    workBehind(
        waiting, [=] { return write(canvas); },
        [=](bool written) { done(written ? std::optional(*exported) : std::nullopt); });
  };
  if (std::ranges::any_of(share.drawings, &Share::Drawing::isOnCanvas))
    readCanvas(format, start);
  else
    start({});
}
