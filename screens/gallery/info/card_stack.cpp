#include "screens/gallery/info/card_stack.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "screens/gallery/desk_toolbar.h"
#include "screens/gallery/feedback.h"
#include "screens/gallery/folders/folder_stack.h"
#include "services/app.h"
#include "services/logical_screen.h"
#include "ui/common/card_row.h"
#include "ui/common/widgets/movie_view.h"

namespace {
constexpr double kCard = QuilloraCommunicationFolderItem::kWidth, kGap = 60;
constexpr double kFannedOut = 0.3 * kCard;  // from card to card, half-way open
constexpr int kFlyingCards = 3;
constexpr double kMovieShare = 0.8;  // of the gallery
constexpr double kMovieStands = 2;   // seconds for its first picture, and for its last
}  // namespace

int cardAfterDrag(double target, double velocity, int started, int count) {
  int card = int(target + 0.5);
  if (card == started && velocity != 0) card += velocity > 0 ? 1 : -1;
  return std::clamp(card, 0, std::max(0, count - 1));
}

CardStack::CardStack(Ref<QuilloraCommunicationFolder> folder, Delegate<OpenFolderDelegate> gallery, QRectF frame)
    : folder_(std::move(folder)), gallery_(std::move(gallery)), root_(make<View>(frame)) {
  root_->setAutoresizingMask(kFills);
  spacing_ = spacingOfRow(frame.width(), kCard, {kCard + kGap, kCard});
  const auto row = make<CardRow>(root_->bounds());
  row->setAutoresizingMask(kFills);
  row->turn = [this](int by) {
    turnTo(currentPage_ + by);
    row_->setContentOffset({currentPage_ * spacing_.pitch, 0}, true);
  };
  row->delegate = this;
  row->fast = true;
  row->showsIndicators = false;
  auto tap = make<Tap>();
  tap->cancelsTouchesInView = false;  // the row comes to rest when the finger lifts
  tap->on(this, "turn", [this](Gesture& tap) {
    for (int i = 0; i < cards_.size(); ++i)
      if (const View& picture = *cards_[i]->imageView; picture.bounds().contains(tap.locationInView(&picture)))
        return turnTo(i);
  });
  row->addGestureRecognizer(tap);
  root_->addSubview(row_ = row);
  for (int i = 0; i < folder_->numberOfDrawings(); ++i) showCard(i);

  closeButton_ = makeDiscButton("ql20.close");
  closeButton_->setName("cards.close");
  closeButton_->setCenter({frame.width() - 33, 29});  // where the gallery has its information button
  closeButton_->setAutoresizingMask(FlexibleLeft);
  const auto close = [self = Weak<CardStack>(this)] {
    if (self && self->gallery_->isCurrentFolderAtRest() && self->shouldClose())
      self->gallery_->openFolderWantsToClose();
  };
  closeButton_->on(Control::UpInside, this, "close", close);
  presentOverlay(*root_, {.cancel = close, .modal = false});
  root_->addSubview(closeButton_);

  if (auto* tutorials = dynamic_cast<QuilloraTutorialFolder*>(folder_.get())) tutorials->delegate = this;
  logicalScreen().changed.connect(this, "size", [this] { screenDidChange(); });
}

// The card in the middle stays there.
void CardStack::screenDidChange() {
  const NoAnimation atOnce;
  spacing_ = spacingOfRow(root_->width(), kCard, {kCard + kGap, kCard});
  for (int i = 0; i < cards_.size(); ++i) cards_[i]->setCenter(placeOf(i));
  fitContent();
  row_->setContentOffset({currentPage_ * spacing_.pitch, 0});
  setupForDrawingItemAtIndex(currentPage_);
  if (player_ && !player_->hidden()) enlargeMovie();
  if (gallery_->isCurrentFolderAtRest()) gallery_->displayCurrentFolder();
}

void CardStack::fitContent() {
  row_->setContentSize({root_->width() + spacing_.pitch * double(cards_.size() - 1), root_->height()});
}

QPointF CardStack::pictureInTheMiddle() const {
  const double card = cards_.isEmpty() ? 0 : cards_[0]->imageView->center().y() - cards_[0]->height() / 2;
  return root_->bounds().center() + QPointF(0, card);
}

// Again, if it is there: something about it has changed.
void CardStack::showCard(int index) {
  const auto card = folder_->itemForDrawingAtIndex(index);
  if (cards_.contains(card)) return;
  const NoAnimation none;
  card->setTransform({});  // it may come from an earlier visit
  card->setAlpha(1);
  card->setCenter(placeOf(index));
  setInTheMiddle(*card, false);
  row_->insertSubviewAtIndex(card, 0);
  cards_ << card;
  fitContent();
}

QPointF CardStack::placeOf(int card) const { return root_->bounds().center() + QPointF(card * spacing_.pitch, 0); }

// --- Opening and closing ---------------------------------------------------------------------------------------------

OpenFolder::CoverPlace CardStack::coverPlace(QSizeF gallery) const {
  return {{gallery.width() / 2 - spacing_.pitch - row_->contentOffset().x(), pictureInTheMiddle().y()},
          FolderStack::kCentred * spacing_.beside / kCard,
          player_ && !player_->hidden() ? 0.0 : 1.0};  // it lies above the movie
}

bool CardStack::shouldClose() {
  if (!player_) return true;
  currentPlayerClose();
  return false;
}

void CardStack::opennessDidChange(double openness) { closeButton_->setAlpha(openness); }

void CardStack::move(Way way, QPointF) {
  const QTransform behindCover = QTransform::fromScale(0.8, 0.8);
  if (way == Way::Closing) {
    currentPlayerClose();
    return animate({.seconds = 0.24}, [&] {
      root_->setBackgroundColor(QColor(0, 0, 0, 0));
      for (const auto& card : cards_) {
        card->setCenter(placeOf(currentPage_));
        card->setTransform(behindCover);
        card->setAlpha(0);
      }
    });
  }
  folder_->setInfoViewsVisible(false, false);
  for (int i = 0; i < std::min<int>(kFlyingCards, cards_.size()); ++i) {
    cards_[i]->setCenter(placeOf(0));
    cards_[i]->setTransform(behindCover);
    animate({.seconds = 0.2}, [&] {
      cards_[i]->setCenter(placeOf(0) + QPointF(kFannedOut * i, 0));
      cards_[i]->setTransform({});
    });
    animate({.seconds = 0.25, .delay = 0.2, .touches = true}, [&] { cards_[i]->setCenter(placeOf(i)); });
  }
  setupForDrawingItemAtIndex(0);
}

void CardStack::setInTheMiddle(QuilloraCommunicationFolderItem& card, bool isThere) const {
  card.setInTheMiddle(isThere);
  const double scale = isThere ? 1 : spacing_.beside / kCard;
  card.imageView->setTransform(QTransform::fromScale(scale, scale));
}

// --- Paging ----------------------------------------------------------------------------------------------------------

void CardStack::turnTo(int card) {
  if (card == currentPage_ || card < 0 || card >= cards_.size()) return;
  currentPlayerClose();
  row_->setContentOffset({card * spacing_.pitch, 0}, true);
  setupForDrawingItemAtIndex(card);
}

void CardStack::setupForDrawingItemAtIndex(int shown) {
  currentPage_ = shown;
  animate({.seconds = 0.4, .touches = true}, [&] {
    for (int i = 0; i < cards_.size(); ++i) setInTheMiddle(*cards_[i], i == shown);
    if (shown < cards_.size() && cards_[shown]->tableColor.isValid())
      root_->setBackgroundColor(cards_[shown]->tableColor);
  });
}

void CardStack::scrollViewDidScroll(ScrollView&) {
  if (row_->dragging()) currentPlayerClose();
  if (gallery_->isCurrentFolderAtRest()) gallery_->displayCurrentFolder();  // the cover goes with the cards
}

void CardStack::scrollViewWillBeginDragging(ScrollView&) {
  currentPlayerClose();
  pageWhenStartedDragging_ = currentPage_;
}

void CardStack::scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) {
  const int card =
      cardAfterDrag(target.x() / spacing_.pitch, velocity.x(), pageWhenStartedDragging_, int(cards_.size()));
  target = {card * spacing_.pitch, 0};
  setupForDrawingItemAtIndex(card);
}

// --- Movies ----------------------------------------------------------------------------------------------------------

void CardStack::tutorialFolderDidRequestPlaying(QuilloraTutorialFolder&, const QString& file, int card) {
  if (card != currentPage_ || !gallery_->isCurrentFolderAtRest()) return;
  currentPlayerClose();
  player_ = make<MovieView>(cards_[card]->imageView->bounds());
  player_->setCenter(pictureInTheMiddle());
  player_->setShadow({QColor(0, 0, 0, 51), 10, {}});
  player_->setHidden(true);
  auto tap = make<Tap>();
  tap->on(this, "close", [this](Gesture&) { currentPlayerClose(); });
  player_->addGestureRecognizer(tap);
  player_->readyForDisplay.connect(this, "movie", [this] { showMovie(); });
  player_->didPlayToEnd.connect(
      this, "movie", [this] { loop().after(kMovieStands, this, "movie", [this] { currentPlayerClose(); }); });
  player_->didFail.connect(this, "movie", [this] {
    currentPlayerClose();
    say({}, tr("This movie can't be played."));
  });
  root_->insertSubviewBelowSubview(player_, closeButton_.get());
  player_->load(file);
}

void CardStack::enlargeMovie() {
  const double scale = kMovieShare * std::min(root_->width() / player_->width(), root_->height() / player_->height());
  player_->setCenter(root_->bounds().center());
  player_->setTransform(QTransform::fromScale(scale, scale));
}

void CardStack::showMovie() {
  player_->setHidden(false);
  animate({.seconds = 0.5, .touches = true}, [&] {
    cards_[currentPage_]->words->setAlpha(0);
    enlargeMovie();
    gallery_->displayCurrentFolder();
  });
  loop().after(0.5 + kMovieStands, this, "movie", [this] { player_->play(); });
}

void CardStack::currentPlayerClose() {
  const auto player = std::exchange(player_, nullptr);
  if (!player) return;
  loop().cancel(this, "movie");
  for (Signal<>* signal : {&player->readyForDisplay, &player->didPlayToEnd, &player->didFail}) signal->disconnect(this);
  const QuilloraCommunicationFolderItem& card = *cards_[currentPage_];
  animate(
      {.seconds = 0.3},
      [&] {
        card.words->setAlpha(1);
        player->setCenter(pictureInTheMiddle());
        player->setTransform({});
        if (gallery_->isCurrentFolderAtRest()) gallery_->displayCurrentFolder();
      },
      [player] { player->removeFromSuperview(); });
}
