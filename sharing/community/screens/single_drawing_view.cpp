#include "sharing/community/screens/single_drawing_view.h"

#include "services/app.h"
#include "sharing/community/screens/moderation_panel.h"
#include "sharing/community/screens/report_card.h"

using namespace community;

namespace {
constexpr double kBelow = 100, kPanel = 56;  // points for title and buttons; for a moderator's panel
}

QuilloraCommunitySingleDrawingView::QuilloraCommunitySingleDrawingView(QRectF picture, const Record& post,
                                                                       Actions actions)
    : View(picture.adjusted(0, 0, 0, kBelow + kPanel)),
      post_(post),
      actions_(std::move(actions)),
      currentDrawingView_(make<ImageView>(QRectF({}, picture.size()))),
      downLoadButton_(makeImportButton()),
      reportButton_(makeReportButton()) {
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  currentDrawingView_->setContentMode(Fill::AspectFit);
  currentDrawingView_->setBackgroundColor(Qt::white);
  currentDrawingView_->setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
  currentDrawingView_->setImage(folder.images().getCachedImageFor(post.id));
  addSubview(currentDrawingView_);
  loadingIndicator_->setCenter(currentDrawingView_->center());
  addSubview(loadingIndicator_);
  addLabel(*this, readable(post, "title", tr("No title")), {0, picture.height() + 14, width(), 22},
           {.font = systemFont(17), .alignment = Qt::AlignCenter, .minimumScale = 0.8});

  auto voteView = make<QuilloraCommunityLikeCheckBox>(post.id, true);
  voteView->titleLabel().setFont(systemFont(16));
  voteView->setFrame({QPointF(-9, picture.height() + 44), voteView->bounds().size()});
  addSubview(voteView);
  reportButton_->setCenter({width() - kButton / 2 + 9, voteView->center().y()});
  reportButton_->on(Control::UpInside, this, "report", [this](Control& sender) {
    QuilloraCommunityReportViewController::callWithImageName(post_.id, &sender);
  });
  addSubview(reportButton_);
  downLoadButton_->setHidden(true);  // until there is something to import
  downLoadButton_->on(Control::UpInside, this, "import", [this] {
    actions_.import_(post_, fullSize_, convertRectToView(currentDrawingView_->frame(), nullptr));
  });
  addSubview(downLoadButton_);
  if (folder.isModerator()) {
    using Panel = QuilloraCommunityAdminOptions;
    addSubview(
        make<Panel>(QRectF(0, height() - kPanel - 8, width(), kPanel), Panel::Type::Single, post, actions_.rotated));
  }

  folder.recordChanged.connect(this, "likes", [this](const QString& name) {
    if (name == post_.id) voteCountAsUpdated();
  });
  voteCountAsUpdated();
}

// Only a drawing that nobody likes is offered for a report.
void QuilloraCommunitySingleDrawingView::voteCountAsUpdated() {
  const bool liked = likesOf(QuilloraCommunityFolder::getCommunityFolder().post(post_.id).value_or(post_)) > 0;
  reportButton_->setHidden(liked);
  downLoadButton_->setCenter({liked ? reportButton_->center().x() : width() / 2, reportButton_->center().y()});
}

void QuilloraCommunitySingleDrawingView::changeImageMode(ImageMode mode) {
  if (std::exchange(mode_, mode) == mode) return;
  loadingIndicator_->stop();
  if (mode != ImageMode::FullSize) {
    fullSize_ = {};
    downLoadButton_->setHidden(true);
  }
  if (mode == ImageMode::None) return currentDrawingView_->setImage({});
  if (mode == ImageMode::FullSize) loadingIndicator_->start();
  QuilloraCommunityFolder::getCommunityFolder().images().fetchImageWith(
      post_.id, mode == ImageMode::Preview ? CloudkitImageVersion::Preview : CloudkitImageVersion::FullSize, this,
      [this, mode](const QImage& image, const QString&) { imageRequestResult(mode, image); });
}

void QuilloraCommunitySingleDrawingView::imageRequestResult(ImageMode mode, const QImage& image) {
  if (mode != mode_) return;
  loadingIndicator_->stop();
  if (image.isNull()) return;
  currentDrawingView_->setImage(image);
  if (mode != ImageMode::FullSize) return;
  fullSize_ = image;
  downLoadButton_->setHidden(false);
  actions_.importIsOffered();
}
