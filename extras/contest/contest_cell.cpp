#include "extras/contest/contest_cell.h"

#include "services/app.h"
#include "sharing/community/screens/record_controls.h"
#include "sharing/contest/contest_server.h"
#include "ui/common/look.h"

namespace {
constexpr double kMargin = 16, kButton = 44, kGap = 8;
}

using CellDelegate = DrawingPimmContestSiteCellDelegate;

double ContestCell::heightFor(double width) { return std::round((width - 2 * kMargin) * 3 / 4) + kMargin + kButton; }

ContestCell::ContestCell(QSizeF size, Buttons buttons)
    : TableCell(size.height()),
      picture_(make<ImageView>(QRectF({kMargin, kMargin}, size - QSizeF(2 * kMargin, kMargin + kButton)))) {
  selectable = false;
  dressPicture(*picture_, 5);
  picture_->setContentMode(Fill::AspectFit);
  addSubview(picture_);

  double x = 6;
  auto add = [&](const char* icon, const char* name, void (CellDelegate::*request)(ContestCell&)) {
    addButton(icon, name, std::exchange(x, x + kButton + kGap), request);
  };
  add("Like-L-OFF", "Like", &CellDelegate::cellDidRequestVote);
  if (buttons.load) add("import-OFF", "Import as template", &CellDelegate::cellDidRequestLoad);
  if (buttons.facebook)
    add("quillora.iphone.export.badge.facebook", "Pass it on", &CellDelegate::cellDidRequestFacebook);
  if (buttons.email) add("quillora.iphone.export.badge.mail", "E-mail", &CellDelegate::cellDidRequestEmail);
  addButton("report OFF", "Report this drawing", picture_->frame().right() - kButton + 10,
            &CellDelegate::cellDidRequestReport);
}

void ContestCell::addButton(const char* icon, const char* name, double x, void (CellDelegate::*request)(ContestCell&)) {
  auto button = makeIconButton(icon, {x, picture_->frame().bottom(), kButton, kButton});
  button->setName(name);
  button->on(Control::UpInside, this, name, [this, request] { (delegate.operator->()->*request)(*this); });
  addSubview(button);
  if (!voteButton_) voteButton_ = button;
}

void ContestCell::configureWithDictionary(const QMap<QString, QString>& drawing) {
  drawing_ = drawing;
  const bool voted = app().defaults.value("DrawingPimmContestVotes").toStringList().contains(drawingId());
  voteButton_->setImage(QuilloraCommunityLikeCheckBox::getImageForState(voted));
  contest::downloadImage(contentURL(), int(picture_->width() * app().device.scale), picture_.get(),
                         [&picture = *picture_](QImage image) { picture.setImage(image); });
}
