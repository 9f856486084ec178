#include "sharing/community/screens/community_cell.h"

#include "kit/animate.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "sharing/community/screens/community_look.h"
#include "sharing/community/screens/moderation_panel.h"
#include "sharing/community/screens/report_card.h"

using namespace community;

namespace {
constexpr double kBesideTwoOthers = 0.8;  // so that no touch area lies over the next one
}

CommunityCell::CommunityCell(QRectF picture, const Record& post, QueryType type, CommunityGridActions actions)
    : View(picture.adjusted(0, 0, 0, kControls)),
      post_(post),
      actions_(std::move(actions)),
      picture_(make<ImageView>(QRectF({}, picture.size()))) {
  auto shadow = make<ImageView>(QRectF(0, picture.height(), width(), 40));
  shadow->setImage(imageNamed("shadow-S"));
  addSubview(shadow);

  picture_->setBackgroundColor(Qt::white);
  picture_->setContentMode(Fill::AspectFill);
  picture_->setClipsToBounds(true);
  auto target = make<Control>(picture_->frame());
  target->addSubview(picture_);
  target->on(Control::UpInside, this, "select", &CommunityCell::select);
  addSubview(target);

  if (QuilloraCommunityFolder::getCommunityFolder().isModerator() && QuilloraCommunityAdminOptions::typeFor(type))
    updateAdministratorButtons(type);
  else
    createOnDrawingButtons(type);
}

void CommunityCell::updateAdministratorButtons(QueryType type) {
  auto panel = make<QuilloraCommunityAdminOptions>(QRectF(0, picture_->height(), width(), kControls),
                                                   *QuilloraCommunityAdminOptions::typeFor(type), actions_.reload);
  panel->setRecord(post_);
  addSubview(panel);
}

void CommunityCell::createOnDrawingButtons(QueryType type) {
  const double left = -9, right = width() - kButton + 9;
  const bool isNew = type == QueryType::LastPosted;
  const double scale = isNew && !app().device.isPhone() ? kBesideTwoOthers : 1;
  if (type == QueryType::User) {
    auto deleteButton = make<QuilloraCommunityDeleteDrawing>();
    deleteButton->deleted = actions_.reload;
    deleteButton->setRecord(post_.id);
    addControl(deleteButton, left, scale);
  } else {
    auto likeBox = make<QuilloraCommunityLikeCheckBox>();
    likeBox->setVoteCountVisible(!isNew);
    likeBox->setRecord(post_.id);
    addControl(likeBox, left, scale);
  }

  auto importButton = makeImportButton();
  importButton->on(Control::UpInside, this, "import", &CommunityCell::downloadDrawing);
  addControl(importButton, isNew ? (width() - kButton) / 2 : right, scale);
  if (!isNew) return;
  auto reportButton = makeReportButton();
  reportButton->on(Control::UpInside, this, "report", &CommunityCell::reportDrawing);
  addControl(reportButton, right, scale);
}

void CommunityCell::addControl(Ref<View> control, double x, double scale) {
  control->setFrame({QPointF(x, height() - kButton), control->bounds().size()});
  control->setTransform(QTransform::fromScale(scale, scale));
  addSubview(control);
}

void CommunityCell::offer(const QImage& picture) {
  if (picture.width() > picture_->image().pixels.width()) picture_->setImage(picture);
}

void CommunityCell::select() {
  constexpr double kPress = 0.06;  // seconds
  animate({.seconds = kPress}, [this] { picture_->setTransform(QTransform::fromScale(0.9, 0.9)); });
  loop().after(kPress, this, "select", [this] {
    selected();
    animate({.seconds = 0.2}, [this] { picture_->setTransform({}); });
  });
}

void CommunityCell::downloadDrawing(Control& button) {
  auto& folder = QuilloraCommunityFolder::getCommunityFolder();
  folder.connectedToInternet(true, this, [this, &folder, button = Weak<View>(&button)](bool connected) {
    if (!connected || button->hidden()) return;
    auto spinner = make<Spinner>();
    spinner->setCenter(button->center());
    spinner->start();
    addSubview(spinner);
    button->setHidden(true);
    folder.fetchImageWith(post_.id, false, this, [this, spinner, button](const CloudkitImage& result) {
      whenNoAnswerIsDue([=, this] {
        spinner->removeFromSuperview();
        button->setHidden(false);
        imageDownloaded(result);
      });
    });
  });
}

// The canvas doesn't take the place of the listing while a report is written, or another drawing looked at.
void CommunityCell::whenNoAnswerIsDue(std::function<void()> call) {
  constexpr double kLookAgain = 0.5;  // seconds
  if (!isAnswerDue()) return call();
  loop().after(kLookAgain, this, "import", [this, call = std::move(call)] { whenNoAnswerIsDue(call); });
}

void CommunityCell::imageDownloaded(const CloudkitImage& result) {
  if (result.failure) return tellFailure(result.failure);
  actions_.import_(post_, result.image, picture_->convertRectToView(picture_->bounds(), nullptr));
}

void CommunityCell::reportDrawing(Control& button) {
  QuilloraCommunityReportViewController::CallWithImageName(post_.id, &button);
}
