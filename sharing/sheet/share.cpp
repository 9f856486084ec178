#include "sharing/sheet/share.h"

#include "document/cloud/cloud_drive.h"
#include "document/drawing/image_loader.h"
#include "document/drawing/quillora_document.h"
#include "document/drawing_host.h"
#include "document/formats/export.h"
#include "document/package/desktop_thumbnail.h"
#include "document/package/package.h"
#include "services/app.h"

namespace {

constexpr int kThumbnailSide = 256;  // pixels

QImage thumbnailOf(const QString& package) {
  return cloudDrive().contains(package) ? QImage() : uprightThumbnail(package);
}

QImage canvasThumbnail() {
  const QSizeF size = drawingHost().canvas->documentSize().scaled(kThumbnailSide, kThumbnailSide, Qt::KeepAspectRatio);
  return QuilloraImageLoader::imageLoaderWithPreview(size.toSize());
}

}  // namespace

Share Share::ofCanvas() {
  const auto document = QuilloraDocument::currentDocument();
  const QString package = document && document->isStored() && !document->coloringPage ? document->fileURL() : QString();
  return {
      .title = exportName(package), .thumbnail = canvasThumbnail(), .drawings = {{exportName(package), package, true}}};
}

Share Share::ofPackage(const QString& package) {
  return {
      .title = exportName(package), .thumbnail = thumbnailOf(package), .drawings = {{exportName(package), package}}};
}

Share Share::ofSeveral(Kind kind, const QString& title, const std::vector<Drawing>& drawings) {
  Share share{kind, title, {}, drawings};
  if (!drawings.empty())
    share.thumbnail = drawings.back().isOnCanvas ? canvasThumbnail() : thumbnailOf(drawings.back().package);
  return share;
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
