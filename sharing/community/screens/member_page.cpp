#include "sharing/community/screens/member_page.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "sharing/community/screens/badges.h"
#include "sharing/community/screens/community_look.h"
#include "sharing/community/screens/record_controls.h"
#include "ui/common/card_row.h"
#include "ui/help/popups/help_popup.h"

using namespace community;
using Page = QuilloraCommunityDrawingViewController;

namespace {

constexpr const char* kImportHelp = "QuilloraCommunityImportHelp";
constexpr double kGap = 40, kNarrowest = 200;  // between drawings; of one, for its buttons
constexpr double kOpening = 0.4, kClosing = 0.3;
constexpr int kViewsAround = 5;
constexpr int kMoreAhead = 20;  // so many before the last one, more are fetched

struct Places {
  QPointF back, badges;
  QRectF name;
  QRectF picture;  // its width counts, not its x
};
Places places() {
  const Device& device = app().device;
  if (!device.isPhone())
    return {{8, 4}, {192, 24}, {372, 24, 280, 85}, {0, 132, device.screen.width() - 224, device.screen.height() - 288}};
  const QSizeF safe = device.screen.shrunkBy(device.safeArea);
  const double top = device.safeArea.top();
  return {{4, top + 4},
          {20, top + 64},
          {56, top + 4, safe.width() - 112, 50},
          {0, top + 168, safe.width() * 0.72, safe.height() - 275}};
}

StyledText counted(const QString& count, const QString& what) {
  StyledText text;
  text.runs = {{count + ' ', systemFont(15, 500), colorNamed("ink")}, {what}};
  return text;
}

}  // namespace

Page::QuilloraCommunityDrawingViewController(Import import_)
    : communityDataBase_(QuilloraCommunityFolder::getCommunityFolder()), import_(std::move(import_)) {}

void Page::loadView() {
  setView(make<View>(QRectF({}, app().device.screen)));
  mainView_ = make<View>(view().bounds());
  mainView_->setBackgroundColor(kGround);
  mainView_->setAutoresizingMask(kFills);
  view().addSubview(mainView_);
  const auto strip = make<CardRow>(view().bounds());
  strip->turn = [this](int by) { turn(by); };
  drawingsScrollView_ = strip;
  drawingsScrollView_->setAutoresizingMask(kFills);
  drawingsScrollView_->fast = true;
  drawingsScrollView_->showsIndicators = false;
  drawingsScrollView_->delegate = this;
  mainView_->addSubview(drawingsScrollView_);
  addHead();
  if (communityDataBase_.isModerator()) addProButton();
  logicalScreen().changed.connect(this, "size", [this] { screenDidChange(); });
}

void Page::addHead() {
  const Places at = places();
  auto back = makeIconButton("fm.bt.back", {at.back, QSizeF(kButton, kButton)});
  back->setAddCircle(true);
  back->setName("Back to the listing");
  back->on(Control::UpInside, this, "back", &Page::OnGoBack);
  mainView_->addSubview(back);
  head_ = make<QuilloraPassthroughView>(QRectF(0, 0, sceneOf(app().device).width(), at.picture.top()));
  head_->setCenter({mainView_->width() / 2, head_->center().y()});
  head_->setAutoresizingMask(FlexibleLeft | FlexibleRight);
  mainView_->addSubview(head_);
  userBadgeView_ = make<QuilloraCommunityUserBadges>(at.badges);
  head_->addSubview(userBadgeView_);
  const TextLook quiet{.color = colorNamed("quiet.table")};
  postCountLabel_ = addLabel(*head_, {}, {at.badges + QPointF(44, 0), QSizeF(130, 36)}, quiet);
  likesCountLabel_ = addLabel(*head_, {}, postCountLabel_->frame().translated(0, 49), quiet);
}

void Page::addProButton() {
  using Toggle = QuilloraCommunityRecordKeyButton;
  unproButton_ = make<Toggle>();
  unproButton_->setKey("userFlags");
  unproButton_->setFlag(QuilloraCommunityUserFlagPro);
  auto unpro = [this](RecordChange change) {
    return [this, change](Toggle& sender) {
      communityDataBase_.changeRecord(sender.getRecordName(), "userFlags", QuilloraCommunityUserFlagPro, change,
                                      tellFailure);
    };
  };
  unproButton_->setOffState(tr("Promote to Pro"), this, unpro(RecordChange::AddFlag));
  unproButton_->setOnState(tr("Demote from Pro"), this, unpro(RecordChange::RemoveFlag));
  unproButton_->setFrame({view().width() - 156, places().badges.y(), 140, 36});
  unproButton_->setAutoresizingMask(FlexibleLeft);
  mainView_->addSubview(unproButton_);
}

void Page::callWithRecord(const Record& post, ImageView& thumbnail) {
  opened_ = post;
  thumbnail_ = &thumbnail;
  presentOnTop(Weak<Page>(this).lock(), Presentation::OverFullScreen, false);
  updateImageInfos();
  addUserDrawings({});
  getUserInfos();
  openAnimationWithImageStartFrame(thumbnail.convertRectToView(thumbnail.bounds(), &view()));
}

// Strangers' words come after the view was localised, or a name might be taken for a key.
void Page::updateImageInfos() {
  addLabel(*head_, readable(opened_, "name", tr("Unknown")), places().name,
           {.font = systemFont(22, 600), .alignment = Qt::AlignCenter, .minimumScale = 0.6});
}

void Page::openAnimationWithImageStartFrame(QRectF start) {
  auto flying = addFlyingPicture(thumbnail_->image(), start);
  thumbnail_->setHidden(true);
  ImageView& picture = drawingInView().currentDrawingView();
  picture.setHidden(true);
  mainView_->setAlpha(0);
  animate(
      {.seconds = kOpening},
      [&] {
        flying->setFrame(picture.convertRectToView(picture.bounds(), &view()));
        mainView_->setAlpha(1);
      },
      [flying, picture = Weak<View>(&picture)] {
        flying->removeFromSuperview();
        if (picture) picture->setHidden(false);
      });
}

Ref<ImageView> Page::addFlyingPicture(const Image& image, QRectF frame) {
  auto flying = make<ImageView>(frame);
  flying->setImage(image);
  flying->setBackgroundColor(Qt::white);
  flying->setContentMode(Fill::AspectFill);
  flying->setClipsToBounds(true);
  view().addSubview(flying);
  return flying;
}

void Page::OnGoBack() {
  if (std::exchange(leaving_, true)) return;
  QuilloraHelpPopup::dismissHelpForKey(kImportHelp, false);
  ImageView& picture = drawingInView().currentDrawingView();
  auto flying = addFlyingPicture(picture.image(), picture.convertRectToView(picture.bounds(), &view()));
  picture.setHidden(true);
  const bool fliesHome = thumbnail_ && posts_[currentSubview_].id == opened_.id;
  if (thumbnail_ && !fliesHome) thumbnail_->setHidden(false);
  animate(
      {.seconds = kClosing},
      [&] {
        mainView_->setAlpha(0);
        if (fliesHome) return flying->setFrame(thumbnail_->convertRectToView(thumbnail_->bounds(), &view()));
        flying->setTransform(QTransform::fromScale(0.5, 0.5));
        flying->setAlpha(0);
      },
      [self = Weak<Page>(this).lock()] {
        if (self->thumbnail_) self->thumbnail_->setHidden(false);
        self->dismiss(false);
      });
}

// --- The poster -----------------------------------------------------------------------------------------------------

// The user's record tells the counts at once; the drawings themselves tell them better.
void Page::getUserInfos() {
  const QString user = opened_.text("user");
  userBadgeView_->setRecord(user);
  if (unproButton_) unproButton_->setRecord(user);
  showCounts("...", "...");
  communityDataBase_.fetchUserRecord(opened_, this, [this](const Record& user) { updateUserInfos(user); });
  communityDataBase_.queryVisibleRecordsFromUser(user, {}, this,
                                                 [this](const RecordPage& page, const Failure& failure) {
                                                   if (failure || leaving_) return;
                                                   nextPosts_ = page.next;
                                                   if (!nextPosts_) updateUserInfosWithRecords(page.records);
                                                   addUserDrawings(page.records);
                                                 });
}

void Page::updateUserInfos(const Record& user) {
  auto text = [&](const char* key) { return user.integer(key) > 0 ? user.text(key) : "..."; };
  if (!countsAreFinal_) showCounts(text("postCount"), text("likeCount"));
}

void Page::updateUserInfosWithRecords(const Records& posts) {
  const Totals totals = totalsOf(posts);
  countsAreFinal_ = true;
  showCounts(QString::number(totals.posts), QString::number(totals.likes));
}

void Page::showCounts(const QString& posts, const QString& likes) {
  const QString word = posts == "1" ? "post" : posts == "0" ? "posts.none" : "posts";  // French has one singular more
  postCountLabel_->setText(counted(posts, tr(word)));
  likesCountLabel_->setText(counted(likes, likes == "1" ? tr("like") : tr("likes")));
}

// --- The strip of drawings ------------------------------------------------------------------------------------------

void Page::addUserDrawings(Records posts) {
  auto indexOfOpened = [&] { return int(std::ranges::find(posts, opened_.id, &Record::id) - posts.begin()); };
  if (indexOfOpened() == posts.size()) posts << opened_;  // it is too young for the list
  const int opened = indexOfOpened();
  posts_ = posts;
  updateContentSize();

  if (!singleRecordsSubiews_.empty()) {  // the opened drawing was alone, and keeps its view
    auto alone = std::exchange(singleRecordsSubiews_, {})[0];
    alone->setFrame({frames_[opened].topLeft(), alone->bounds().size()});
    singleRecordsSubiews_[opened] = alone;
  }
  moveToSubview(opened);
  setActiveSubview(opened);
}

void Page::addMoreDrawings() {
  if (!nextPosts_) return;
  const RecordQuery next = *std::exchange(nextPosts_, {});
  const auto isThere = [this](const Record& post) {
    return std::ranges::find(posts_, post.id, &Record::id) != posts_.end();
  };
  communityDataBase_.queryVisibleRecordsFromUser(opened_.text("user"), next, this,
                                                 [=, this](RecordPage page, const Failure& failure) {
                                                   if (leaving_) return;
                                                   nextPosts_ = failure ? next : page.next;
                                                   page.records.removeIf(isThere);
                                                   posts_ += page.records;
                                                   updateContentSize();
                                                   updateCreatedSubview(currentSubview_);
                                                 });
}

void Page::updateContentSize() {
  const QRectF room = places().picture;
  frames_.clear();
  for (const Record& post : posts_) {
    const QSizeF size = QSizeF(sizeOf(post)).scaled(room.size(), Qt::KeepAspectRatio).expandedTo({kNarrowest, 40});
    const double x = frames_.isEmpty() ? (view().width() - size.width()) / 2 : frames_.last().right() + kGap;
    frames_ << QRectF(QPointF(x, room.center().y() - size.height() / 2).toPoint(), size.toSize());
  }
  drawingsScrollView_->setContentSize({frames_.last().center().x() + view().width() / 2, view().height()});
}

// The drawing that is looked at stays in the middle.
void Page::screenDidChange() {
  if (posts_.isEmpty()) return;
  const int current = currentSubview_;
  const QList<QRectF> before = frames_;
  updateContentSize();
  std::erase_if(singleRecordsSubiews_, [&](const auto& entry) {
    const auto& [index, drawing] = entry;
    const bool isResized = frames_[index].size() != before[index].size();  // then it is made anew
    if (isResized)
      drawing->removeFromSuperview();
    else
      drawing->setCenter(drawing->center() + frames_[index].topLeft() - before[index].topLeft());
    return isResized;
  });
  moveToSubview(current);
  setActiveSubview(current);
}

void Page::moveToSubview(int index) { drawingsScrollView_->setContentOffset({offsetOf(index), 0}); }

void Page::turn(int by) {
  const int next = std::clamp(currentSubview_ + by, 0, int(frames_.size()) - 1);
  // It starts at once, and ends soon: only the drawings around the next one have views.
  animate({.seconds = 0.2, .curve = Curve::EaseOut, .touches = true}, [&] { moveToSubview(next); });
}

double Page::offsetOf(int index) const { return frames_[index].center().x() - drawingsScrollView_->width() / 2; }

int Page::getTargetIndex(double offset) const {
  const double middle = offset + drawingsScrollView_->width() / 2;
  return int(std::ranges::min_element(frames_, {}, [=](const QRectF& f) { return std::abs(f.center().x() - middle); }) -
             frames_.begin());
}

void Page::setActiveSubview(int index) {
  currentSubview_ = index;
  updateCreatedSubview(index);
  using enum Drawing::ImageMode;
  for (auto& [i, drawing] : singleRecordsSubiews_) {
    const int away = std::abs(i - index);
    drawing->changeImageMode(away <= 1 ? FullSize : away <= 3 ? Preview : None);
  }
}

void Page::updateCreatedSubview(int index) {
  std::erase_if(singleRecordsSubiews_, [&](const auto& entry) {
    const bool far = std::abs(entry.first - index) > kViewsAround;
    if (far) entry.second->removeFromSuperview();
    return far;
  });
  for (int i = std::max(0, index - kViewsAround); i < posts_.size() && i <= index + kViewsAround; ++i) {
    if (singleRecordsSubiews_.contains(i)) continue;
    singleRecordsSubiews_[i] = make<Drawing>(frames_[i], posts_[i], drawingActions(i));
    drawingsScrollView_->addSubview(singleRecordsSubiews_[i]);
  }
}

Page::Drawing::Actions Page::drawingActions(int index) {
  const QString post = posts_[index].id;
  return {.import_ = import_,
          .imageAsUpdated =
              [this, isOpened = post == opened_.id] {
                if (isOpened && !std::exchange(helpWasOffered_, true))
                  loop().after(kOpening, this, "help", [this] { showImportHelp(); });
              },
          .rotated =
              [self = Weak<Page>(this), post] {
                if (self) self->drawingWasRotated(post);
              }};
}

void Page::resetScrollContent() {
  for (auto& [index, drawing] : std::exchange(singleRecordsSubiews_, {})) drawing->removeFromSuperview();
}

void Page::drawingWasRotated(const QString& post) {
  resetScrollContent();
  Records posts = posts_;
  for (Record& each : posts) each = communityDataBase_.getRecordFromID(each.id).value_or(each);
  opened_ = communityDataBase_.getRecordFromID(post).value_or(opened_);
  if (thumbnail_) std::exchange(thumbnail_, nullptr)->setHidden(false);
  addUserDrawings(posts);
}

void Page::showImportHelp() {
  if (leaving_ || posts_[currentSubview_].id != opened_.id) return;
  Button& button = drawingInView().downLoadButton();
  QuilloraHelpPopup::showHelpForKey(kImportHelp, 3, [&](qint64) {
    QuilloraHelpPopup::showArrowBoxHelpForKey(kImportHelp, view(),
                                              button.convertPointToView(button.bounds().center(), &view()),
                                              Arrow::Bottom, 10, tr("Import as template"));
  });
}

void Page::scrollViewDidScroll(ScrollView& strip) {
  if (int index = getTargetIndex(strip.contentOffset().x()); index != currentSubview_) {
    QuilloraHelpPopup::dismissHelpForKey(kImportHelp, false);
    setActiveSubview(index);
    if (index + kMoreAhead >= posts_.size()) addMoreDrawings();
  }
}

void Page::scrollViewWillBeginDragging(ScrollView&) {
  dragStart_ = currentSubview_;
  QuilloraHelpPopup::dismissHelpForKey(kImportHelp, false);
}

// However slow, a swipe leads to the next drawing.
void Page::scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) {
  int index = getTargetIndex(target.x());
  if (index == dragStart_) index += (velocity.x() > 0) - (velocity.x() < 0);
  target.setX(offsetOf(std::clamp(index, 0, int(frames_.size()) - 1)));
}
