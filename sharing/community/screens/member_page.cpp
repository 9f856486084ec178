#include "sharing/community/screens/member_page.h"

#include "kit/animate.h"
#include "services/app.h"
#include "sharing/community/screens/badges.h"
#include "sharing/community/screens/community_look.h"
#include "sharing/community/screens/record_controls.h"
#include "ui/help/popups/help_popup.h"

using namespace community;
using Page = QuilloraCommunityDrawingViewController;

namespace {

constexpr const char* kImportHelp = "QuilloraCommunityImportHelp";
constexpr double kGap = 40, kNarrowest = 200;  // between drawings; of one, for its buttons
constexpr double kOpening = 0.4, kClosing = 0.3;
constexpr int kViewsAround = 5;

struct Places {
  QPointF back, badges;
  QRectF name, picture;
};
Places places() {
  const Device& device = app().device;
  if (!device.isPhone()) return {{8, 8}, {192, 24}, {372, 24, 280, 85}, {0, 132, 800, 480}};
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

Page::QuilloraCommunityDrawingViewController(const Record& post, Import import_)
    : folder_(QuilloraCommunityFolder::getCommunityFolder()), opened_(post), import_(std::move(import_)) {}

void Page::loadView() {
  setView(make<View>(QRectF({}, app().device.screen)));
  mainView_ = make<View>(view().bounds());
  mainView_->setBackgroundColor(kGround);
  view().addSubview(mainView_);
  drawingsScrollView_ = make<DrawingPimmScrollView>(view().bounds());
  drawingsScrollView_->fast = true;
  drawingsScrollView_->showsIndicators = false;
  drawingsScrollView_->delegate = this;
  mainView_->addSubview(drawingsScrollView_);
  addHead();
  if (folder_.isModerator()) addProButton();
}

void Page::addHead() {
  const Places at = places();
  auto back = makeIconButton("fm.bt.back", {at.back, QSizeF(kButton, kButton)});
  back->setAddCircle(true);
  back->setName("Back to the listing");
  back->on(Control::UpInside, this, "back", &Page::onGoBack);
  mainView_->addSubview(back);
  mainView_->addSubview(make<QuilloraCommunityUserBadges>(at.badges, opened_.text("user")));
  const TextLook quiet{.color = colorNamed("quiet.table")};
  postCountLabel_ = addLabel(*mainView_, {}, {at.badges + QPointF(44, 0), QSizeF(130, 36)}, quiet);
  likesCountLabel_ = addLabel(*mainView_, {}, postCountLabel_->frame().translated(0, 49), quiet);
}

void Page::addProButton() {
  using Toggle = QuilloraCommunityRecordKeyButton;
  const QString user = opened_.text("user");
  auto button =
      make<Toggle>(user, QuilloraCommunityUserFlagPro, Toggle::Titles{tr("Promote to Pro"), tr("Demote from Pro")});
  button->setFrame({view().width() - 156, places().badges.y(), 140, 36});
  button->on(Control::UpInside, this, "unpro", [this, user](Control& sender) {
    folder_.moderation().changeUserFlag(user, QuilloraCommunityUserFlagPro, !sender.selected(), tellFailure);
  });
  mainView_->addSubview(button);
}

// Strangers' words come after the view was localised, or a name might be taken for a key.
void Page::callWithThumbnail(ImageView& thumbnail) {
  presentOnTop(Weak<Page>(this).lock(), Presentation::OverFullScreen, false);
  addLabel(*mainView_, readable(opened_, "name", tr("Unknown")), places().name,
           {.font = systemFont(22, 600), .alignment = Qt::AlignCenter, .minimumScale = 0.6});
  addUserDrawings({});
  getUserInfos();

  thumbnail_ = &thumbnail;
  auto flying = addFlyingPicture(thumbnail.image(), thumbnail.convertRectToView(thumbnail.bounds(), &view()));
  thumbnail.setHidden(true);
  ImageView& picture = drawings_[currentSubview_]->currentDrawingView();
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

void Page::onGoBack() {
  if (std::exchange(leaving_, true)) return;
  QuilloraHelpPopup::dismissHelpForKey(kImportHelp, false);
  ImageView& picture = drawings_[currentSubview_]->currentDrawingView();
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

// The user's record tells the counts at once; the drawings themselves tell them better.
void Page::getUserInfos() {
  showCounts("...", "...");
  folder_.fetchUserRecordNamed(opened_.text("user"), this, [this](const Record& user) {
    auto text = [&](const char* key) { return user.integer(key) > 0 ? user.text(key) : "..."; };
    if (!countsAreFinal_) showCounts(text("postCount"), text("likeCount"));
  });
  folder_.queryAllRecordsFromUser(opened_.text("user"), true, this, [this](Records posts, Failure failure) {
    if (failure || leaving_) return;
    const Totals totals = totalsOf(posts);
    countsAreFinal_ = true;
    showCounts(QString::number(totals.posts), QString::number(totals.likes));
    addUserDrawings(posts);
  });
}

void Page::showCounts(const QString& posts, const QString& likes) {
  postCountLabel_->setText(counted(posts, posts == "1" ? tr("post") : tr("posts")));
  likesCountLabel_->setText(counted(likes, likes == "1" ? tr("like") : tr("likes")));
}

void Page::addUserDrawings(Records posts) {
  auto indexOfOpened = [&] { return int(std::ranges::find(posts, opened_.id, &Record::id) - posts.begin()); };
  if (indexOfOpened() == posts.size()) posts << opened_;  // it is too young for the list
  const int opened = indexOfOpened();
  posts_ = posts;

  const QRectF room = places().picture;
  frames_.clear();
  for (const Record& post : posts) {
    const QSizeF size = QSizeF(sizeOf(post)).scaled(room.size(), Qt::KeepAspectRatio).expandedTo({kNarrowest, 40});
    const double x = frames_.isEmpty() ? (view().width() - size.width()) / 2 : frames_.last().right() + kGap;
    frames_ << QRectF(QPointF(x, room.center().y() - size.height() / 2).toPoint(), size.toSize());
  }
  drawingsScrollView_->setContentSize({frames_.last().center().x() + view().width() / 2, view().height()});

  if (!drawings_.empty()) {  // the opened drawing was alone, and keeps its view
    auto alone = std::exchange(drawings_, {})[0];
    alone->setFrame({frames_[opened].topLeft(), alone->bounds().size()});
    drawings_[opened] = alone;
  }
  drawingsScrollView_->setContentOffset({offsetOf(opened), 0});
  setActiveSubview(opened);
}

double Page::offsetOf(int index) const { return frames_[index].center().x() - drawingsScrollView_->width() / 2; }

int Page::getTargetIndex(double offset) const {
  int nearest = 0;
  for (int i = 1; i < frames_.size(); ++i)
    if (std::abs(offsetOf(i) - offset) < std::abs(offsetOf(nearest) - offset)) nearest = i;
  return nearest;
}

void Page::setActiveSubview(int index) {
  currentSubview_ = index;
  std::erase_if(drawings_, [&](const auto& entry) {
    const bool far = std::abs(entry.first - index) > kViewsAround;
    if (far) entry.second->removeFromSuperview();
    return far;
  });
  for (int i = std::max(0, index - kViewsAround); i < posts_.size() && i <= index + kViewsAround; ++i) {
    if (!drawings_.contains(i)) {
      drawings_[i] = make<Drawing>(frames_[i], posts_[i], drawingActions(i));
      drawingsScrollView_->addSubview(drawings_[i]);
    }
    using enum Drawing::ImageMode;
    const int away = std::abs(i - index);
    drawings_[i]->changeImageMode(away <= 1 ? FullSize : away <= 3 ? Preview : None);
  }
}

Page::Drawing::Actions Page::drawingActions(int index) {
  return {.import_ = import_,
          .importIsOffered =
              [this, isOpened = posts_[index].id == opened_.id] {
                if (isOpened && !std::exchange(helpWasOffered_, true))
                  loop().after(kOpening, this, "help", [this] { showImportHelp(); });
              },
          .rotated =
              [self = Weak<Page>(this), post = posts_[index].id] {
                if (!self) return;
                for (auto& [index, drawing] : std::exchange(self->drawings_, {})) drawing->removeFromSuperview();
                Records posts = self->posts_;
                for (Record& each : posts) each = self->folder_.post(each.id).value_or(each);
                self->opened_ = self->folder_.post(post).value_or(self->opened_);
                if (self->thumbnail_) std::exchange(self->thumbnail_, nullptr)->setHidden(false);
                self->addUserDrawings(posts);
              }};
}

void Page::showImportHelp() {
  if (leaving_ || posts_[currentSubview_].id != opened_.id) return;
  Button& button = drawings_[currentSubview_]->downLoadButton();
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
