#include "sharing/community/screens/community_screen.h"

#include "kit/overlay.h"
#include "services/app.h"
#include "sharing/community/records/cloudkit_sharing.h"
#include "sharing/community/records/community_folder.h"
#include "sharing/community/screens/badges.h"
#include "sharing/community/screens/community_look.h"
#include "sharing/community/screens/member_page.h"
#include "sharing/community/screens/template_import.h"

using namespace community;

namespace {

constexpr double kRestAfterFailure = 30;  // seconds until scrolling may ask for the next page again

QString whyEmpty(QueryType type) {
  switch (type) {
    case QueryType::User:
      return tr("Share a drawing and choose Quillora Community.");
    case QueryType::LastPosted:
      return tr("Drawings appear here one day after they were posted.");
    case QueryType::Popular:
      return tr("Drawings appear here when enough members like them.");
    case QueryType::Voted:
      return tr("Drawings appear here when you tap their heart.");
    default:
      return tr("Drawings appear here when the moderators choose them.");
  }
}

}  // namespace

CommunityScreen::CommunityScreen(Gallery gallery)
    : View(QRectF({}, app().device.screen)),
      folder_(QuilloraCommunityFolder::getCommunityFolder()),
      gallery_(std::move(gallery)),
      grid_(make<CommunityGrid>(bounds(), gridActions())),
      tabs_(make<CommunityTabs>(folder_.isModerator(), [this](QueryType type) {
        tabs_->selectedButtonFromMenu(type, true);
        fillGridWith(type);
      })) {
  setBackgroundColor(kGround);
  addSubview(grid_);
  addSubview(tabs_);
  activityIndicator_->setCenter(bounds().center());
  addSubview(activityIndicator_);

  const bool phone = app().device.isPhone();
  const QPointF corner =
      phone ? QPointF(width() - kButton, app().device.safeArea.top()) : QPointF(width() - kButton - 8, 25);
  auto close = makeIconButton("CLOSE-black-OFF", {corner, QSizeF(kButton, kButton)});
  close->setAddCircle(!phone);
  close->setName("Close the community");
  const auto leave = [this] {
    if (!importing_) gallery_.closeFolder();
  };
  close->on(Control::UpInside, this, "close", leave);
  presentOverlay(*this, {.cancel = leave, .modal = false});
  addSubview(close);
}

CommunityGridActions CommunityScreen::gridActions() {
  const Weak<CommunityScreen> self(this);
  auto import_ = [self](const Record& post, const QImage& image, QRectF from) {
    if (self) self->importAsTemplate(post, image, from);
  };
  return {.select =
              [this, import_](const Record& post, ImageView& picture) {
                if (memberPage_ && memberPage_->view().window()) return;
                auto page = make<QuilloraCommunityDrawingViewController>(post, import_);
                memberPage_ = page;
                page->callWithThumbnail(picture);
              },
          .import_ = import_,
          .reload =
              [self] {
                if (self) self->fillGridWith(self->folder_.listing().getLastQueryType());
              },
          .nearEnd = [this] { requestMoreElementForCurrentGridView(); }};
}

void CommunityScreen::open() {
  app().defaults.set(kHideNewBadgeKey, true);
  if (app().defaults.boolForKey(kShowFeatureBadgeKey)) {
    app().defaults.set(kShowFeatureBadgeKey, false);
    QuilloraCommunityBadgePopup::callPopup(BadgeKind::Featured, BadgeMode::Current);
  }
  folder_.requestUserRecordUpdate();  // what the moderators did since
  const QueryType type = folder_.listing().getLastQueryType();
  tabs_->selectedButtonFromMenu(type, false);
  fillGridWith(type);
}

void CommunityScreen::changePopularSliderValue(double value) {
  constexpr double kSliderRests = 2;  // seconds
  if (std::exchange(folder_.popularVotes, qint64(value)) == qint64(value)) return;
  loop().after(kSliderRests, this, "reloadPopular", [this] {
    if (folder_.listing().getLastQueryType() == QueryType::Popular) fillGridWith(QueryType::Popular);
  });
}

void CommunityScreen::setOpenness(double openness) {
  setAlpha(openness);
  tabs_->setTransform(QTransform::fromTranslate(0, (openness - 1) * (tabs_->center().y() + tabs_->height())));
}

void CommunityScreen::fillGridWith(QueryType type) {
  canRequestMoreContent_ = false;
  loop().cancel(this, "rest");
  grid_->show(type, {});
  if (notice_) std::exchange(notice_, nullptr)->removeFromSuperview();
  activityIndicator_->start();
  folder_.listing().queryWithType(type, this, [this](Failure failure) { startCommunityGridView(failure); });
}

void CommunityScreen::startCommunityGridView(const Failure& failure) {
  const CommunityListing& listing = folder_.listing();
  const QueryType type = listing.getLastQueryType();
  activityIndicator_->stop();
  canRequestMoreContent_ = true;
  grid_->show(type, listing.records());
  if (is(failure, RecordError::NotAuthenticated)) askForPassword(gridActions().reload);
  if (!listing.records().isEmpty() || listing.hasMore()) return;
  if (failure)
    showNotice(tr("The community can't be reached"), CloudkitSharing::getCKErrorMessage(failure).replace('\n', ' '));
  else
    showNotice(type == QueryType::User ? tr("Nothing posted yet") : tr("No drawings here yet"), whyEmpty(type));
}

void CommunityScreen::requestMoreElementForCurrentGridView() {
  if (!canRequestMoreContent_ || !folder_.listing().hasMore()) return;
  canRequestMoreContent_ = false;
  folder_.listing().queryCurrentCursor(this, [this](Failure failure) {
    if (failure) return loop().after(kRestAfterFailure, this, "rest", [this] { canRequestMoreContent_ = true; });
    canRequestMoreContent_ = true;
    grid_->addMoreContent(folder_.listing().records().mid(grid_->numberOfElements()));
  });
}

void CommunityScreen::showNotice(const QString& title, const QString& text) {
  notice_ = make<View>(QRectF(24, height() / 2 - 70, width() - 48, 150));
  notice_->setUserInteractionEnabled(false);
  const double width = notice_->width();
  auto icon = make<ImageView>(imageNamed("Community", {48, 48}));
  icon->setTintColor(colorNamed("quiet.table"));
  icon->setCenter({width / 2, 24});
  notice_->addSubview(icon);
  addLabel(*notice_, title, {0, 60, width, 22}, {.font = systemFont(17, 600), .alignment = Qt::AlignCenter});
  addLabel(*notice_, text, {0, 86, width, 60},
           {.color = colorNamed("quiet.table"), .alignment = Qt::AlignHCenter | Qt::AlignTop, .lines = 3});
  addSubview(notice_);
}

void CommunityScreen::importAsTemplate(const Record& post, const QImage& image, QRectF from) {
  if (!window() || std::exchange(importing_, true)) return;  // the first of two taps counts
  auto leave = [page = memberPage_, leave = gallery_.leave] {
    if (page) page->dismiss(false);
    leave();
  };
  launchImageImport({post, image, from}, gallery_.store, leave, [self = Weak<CommunityScreen>(this)] {
    if (self) self->importing_ = false;
  });
}
