#include "sharing/community/screens/report_card.h"

#include "services/app.h"
#include "sharing/community/records/community_folder.h"

using ReportCard = QuilloraCommunityReportViewController;

void ReportCard::CallWithImageName(const QString& post, Control* callerButton) {
  make<ReportCard>(post, callerButton)->displayAnimated();
}

void ReportCard::CallWithImageIndex(int index, Control* callerButton) {
  const QString post = QuilloraCommunityFolder::getCommunityFolder().getRecordNameFromIndex(index);
  if (!post.isEmpty()) CallWithImageName(post, callerButton);
}

ReportCard::QuilloraCommunityReportViewController(QString post, Control* callerButton)
    : currentImageRecord_(std::move(post)), callerButton_(callerButton) {}

void ReportCard::loadView() {
  const double width = app().device.isPhone() ? 304 : 320;
  loadCard({width, 340}, {}, tr("Report"));

  const QRectF room(16, 56, width - 32, 144);
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  const QImage image = folder.getImageForDrawing(currentImageRecord_);
  auto reportedImage = make<ImageView>(fitted(image.size(), room, Fill::AspectFit));
  dressPicture(*reportedImage, 5);
  reportedImage->setImage(image);
  card_->addSubview(reportedImage);
  if (folder.imageManager().getCachedImageFor(currentImageRecord_).isNull())  // it may be on the disk
    folder.imageManager().fetchImageWith(currentImageRecord_, CloudkitImageVersion::Thumbnail, reportedImage.get(),
                                         [view = reportedImage.get()](const CloudkitImage& result) {
                                           if (!result.image.isNull()) view->setImage(result.image);
                                         });

  reportedReasonText_ = make<TextView>(QRectF(16, 216, width - 32, 108));
  reportedReasonText_->setEditable(true);
  reportedReasonText_->setName("Please let us know...");
  reportedReasonText_->setPlaceholder(tr("Please let us know..."));
  card_->addSubview(reportedReasonText_);
}

void ReportCard::OnReport() {
  constexpr int kLongestReason = 2000;
  if (isLeaving()) return;
  reportedReasonText_->resignFirstResponder();
  if (callerButton_) callerButton_->setSelected(true);
  QuilloraCommunityFolder::getCommunityFolder().reportRecordWithName(
      currentImageRecord_, reportedReasonText_->text().left(kLongestReason), [button = callerButton_](Failure failure) {
        if (failure && button) button->setSelected(false);
        community::tellFailure(failure);
      });
  hideAnimatedWithCompletion();
}
