#include "sharing/community/screens/community_activity.h"

#include <QDir>
#include <QPainter>
#include <QPainterPath>

#include "document/drawing/quillora_document.h"
#include "document/folders/folder_names.h"
#include "services/app.h"
#include "sharing/community/screens/community_posting.h"
#include "ui/common/look.h"

namespace {

void performActivity(const Share& share, QuilloraActivity::Finish finish) {
  const Share::Drawing& drawing = share.drawings.front();
  withFlatPicture(share, [finish, package = drawing.isOnCanvas ? QString() : drawing.package](const QImage& picture) {
    finish(!picture.isNull() && CommunityPosting::shared().shareOnQuillorad(picture, package));
  });
}

// Not a page of a colouring book, and nothing from the Trash.
bool isOwnDrawing(const Share::Drawing& drawing) {
  if (!drawing.isOnCanvas) return !isTrashName(QFileInfo(drawing.package).dir().dirName());
  const auto document = QuilloraDocument::currentDocument();
  return document && !document->coloringPage;
}

}  // namespace

QuilloraActivity QuilloraCommunityActivity(const Share& share) {
  return {"community", "Community", tr("Quillora Community"), performActivity,
          share.drawings.size() == 1 && isOwnDrawing(share.drawings.front())};
}

Image activitySettingsImage(const QuilloraActivity& activity) {
  constexpr QRectF kTile(0, 0, 29, 29);
  QPainterPath outline;
  outline.addRoundedRect(kTile, 8, 8);
  return drawImage(kTile.size(), app().device.scale, [&](QPainter& painter) {
    painter.setClipPath(outline);
    imageNamed(activity.image, kTile.size()).draw(painter, kTile);
    painter.setClipping(false);
    painter.strokePath(outline, QPen(QColor(230, 230, 230), 0.5));
  });
}
