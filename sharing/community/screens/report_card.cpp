#include "sharing/community/screens/report_card.h"

#include "services/app.h"
#include "sharing/community/records/community_folder.h"

void QuilloraCommunityReportViewController::callWithImageName(const QString& post, Control* callerButton) {
  make<QuilloraCommunityReportViewController>(post, callerButton)->displayAnimated();
}

QuilloraCommunityReportViewController::QuilloraCommunityReportViewController(QString post, Control* callerButton)
    : post_(std::move(post)), callerButton_(callerButton) {}

void QuilloraCommunityReportViewController::loadView() {
  const double width = app().device.isPhone() ? 304 : 320;
  loadCard({width, 340}, {}, tr("Report"));

  const QRectF room(16, 56, width - 32, 144);
  const QImage image = QuilloraCommunityFolder::getCommunityFolder().images().getCachedImageFor(post_);
  auto reportedImage = make<ImageView>(fitted(image.isNull() ? QSize(4, 3) : image.size(), room, Fill::AspectFit));
  dressPicture(*reportedImage, 5);
  reportedImage->setImage(image);
  card_->addSubview(reportedImage);

  reportedReasonText_ = make<TextView>(QRectF(16, 216, width - 32, 108));
  reportedReasonText_->setEditable(true);
  reportedReasonText_->setName("Please let us know...");
  reportedReasonText_->setPlaceholder(tr("Please let us know..."));
  card_->addSubview(reportedReasonText_);
}

void QuilloraCommunityReportViewController::ok() {
  constexpr int kLongestReason = 2000;
  if (isLeaving()) return;
  reportedReasonText_->resignFirstResponder();
  if (callerButton_) callerButton_->setSelected(true);
  QuilloraCommunityFolder::getCommunityFolder().reports().reportRecordWithName(
      post_, reportedReasonText_->text().left(kLongestReason), [button = callerButton_](Failure failure) {
        if (failure && button) button->setSelected(false);
        community::tellFailure(failure);
      });
  hideAnimatedWithCompletion();
}
