#include "sharing/community/screens/single_drawing_view.h"

#include "services/app.h"
#include "sharing/community/screens/moderation_panel.h"
#include "sharing/community/screens/report_card.h"

using namespace community;
using DrawingView = QuilloraCommunitySingleDrawingView;

namespace {
constexpr double kBelow = 100, kPanel = 56;  // points for title and buttons; for a moderator's panel
}

DrawingView::QuilloraCommunitySingleDrawingView(QRectF picture, const Record& post, Actions actions)
    : View(picture.adjusted(0, 0, 0, kBelow + kPanel)),
      post_(post),
      actions_(std::move(actions)),
      currentDrawingView_(make<ImageView>(QRectF({}, picture.size()))),
      voteView_(make<QuilloraCommunityLikeCheckBox>()),
      downLoadButton_(makeImportButton()),
      reportButton_(makeReportButton()) {
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  currentDrawingView_->setContentMode(Fill::AspectFit);
  currentDrawingView_->setBackgroundColor(Qt::white);
  currentDrawingView_->setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
  currentDrawingView_->setImage(folder.getImageForDrawing(post.id));
  addSubview(currentDrawingView_);
  loadingIndicator_->setCenter(currentDrawingView_->center());
  addSubview(loadingIndicator_);
  updateImageInfos();

  voteView_->setFontSize(16);
  voteView_->setFrame({QPointF(-9, picture.height() + 44), voteView_->bounds().size()});
  addSubview(voteView_);
  reportButton_->setCenter({width() - kButton / 2 + 9, voteView_->center().y()});
  reportButton_->on(Control::UpInside, this, "report", &DrawingView::Report);
  addSubview(reportButton_);
  downLoadButton_->setHidden(true);  // until there is something to import
  downLoadButton_->on(Control::UpInside, this, "import", &DrawingView::Download);
  addSubview(downLoadButton_);
  voteCountAsUpdated(likesOf(post));
  voteView_->voteCountAsUpdated = [this](qint64 likes) { voteCountAsUpdated(likes); };
  voteView_->setRecord(post.id);
  if (folder.isModerator()) addModerationPanel();
}

void DrawingView::updateImageInfos() {
  addLabel(*this, readable(post_, "title", tr("No title")), {0, currentDrawingView_->height() + 14, width(), 22},
           {.font = systemFont(17), .alignment = Qt::AlignCenter, .minimumScale = 0.8});
}

void DrawingView::addModerationPanel() {
  using Panel = QuilloraCommunityAdminOptions;
  auto panel = make<Panel>(QRectF(0, height() - kPanel - 8, width(), kPanel), Panel::Type::Single, actions_.rotated);
  panel->setRecord(post_);
  addSubview(panel);
}

// Only a drawing that nobody likes is offered for a report.
void DrawingView::voteCountAsUpdated(qint64 likes) {
  reportButton_->setHidden(likes > 0);
  downLoadButton_->setCenter(
      {isDownLoadButtonCentered() ? width() / 2 : reportButton_->center().x(), reportButton_->center().y()});
}

void DrawingView::changeImageMode(ImageMode mode) {
  if (std::exchange(currentImageMode_, mode) == mode) return;
  if (mode != ImageMode::FullSize) {
    fullSize_ = {};
    downLoadButton_->setHidden(true);
  }
  requestImage();
}

void DrawingView::requestImage() {
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  loadingIndicator_->stop();
  if (currentImageMode_ == ImageMode::None)
    return currentDrawingView_->setImage(folder.getFillerImageForDrawing(post_.id));
  if (currentImageMode_ == ImageMode::FullSize) loadingIndicator_->start();
  folder.fetchImageWith(post_.id, currentImageMode_ == ImageMode::Preview, this,
                        [this](const CloudkitImage& result) { imageRequestResult(result); });
}

void DrawingView::imageRequestResult(const CloudkitImage& result) {
  const bool isFullSize = result.version == CloudkitImageVersion::FullSize;
  if (currentImageMode_ != (isFullSize ? ImageMode::FullSize : ImageMode::Preview)) return;
  loadingIndicator_->stop();
  if (result.image.isNull()) return;
  currentDrawingView_->setImage(result.image);
  if (!isFullSize) return;
  fullSize_ = result.image;
  downLoadButton_->setHidden(false);
  actions_.imageAsUpdated();
}

void DrawingView::Download() {
  QuilloraCommunityFolder::connectedToInternet(true, this, [this](bool connected) {
    if (connected && !fullSize_.isNull())
      actions_.import_(post_, fullSize_, convertRectToView(currentDrawingView_->frame(), nullptr));
  });
}

void DrawingView::Report() { QuilloraCommunityReportViewController::CallWithImageName(post_.id, reportButton_.get()); }
