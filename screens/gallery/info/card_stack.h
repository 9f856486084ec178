#pragma once
// An information folder while it is open: its cards side by side, one in the middle, its cover before the first. A
// tutorial's movie grows out of its card.

#include "kit/controls/scroll.h"
#include "screens/gallery/folders/row_spacing.h"
#include "screens/gallery/info/tutorial_folder.h"
#include "screens/gallery/open_folder.h"

class MovieView;

// The card that a drag ends at: a flick always leaves the one it started from. `target` is where it would end, in
// cards.
int cardAfterDrag(double target, double velocity, int started, int count);

class CardStack : public OpenFolder, public ScrollDelegate, public QuilloraTutorialFolderDelegate {
 public:
  CardStack(Ref<QuilloraCommunicationFolder> folder, Delegate<OpenFolderDelegate> gallery, QRectF frame);

  Ref<View> view() const override { return root_; }
  bool shouldClose() override;  // while a movie plays, only that closes
  bool hasOwnCloseButton() const override { return true; }
  CoverPlace coverPlace(QSizeF gallery) const override;
  void move(Way way, QPointF pile) override;
  void opennessDidChange(double openness) override;

 private:
  void showCard(int card);
  void setInTheMiddle(QuilloraCommunicationFolderItem& card, bool isThere) const;
  QPointF placeOf(int card) const;
  void turnTo(int card);
  void setupForDrawingItemAtIndex(int card);
  void scrollViewDidScroll(ScrollView&) override;
  void scrollViewWillBeginDragging(ScrollView&) override;
  void scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) override;

  void tutorialFolderDidRequestPlaying(QuilloraTutorialFolder&, const QString& file, int card) override;
  void tutorialFolderDidChangeCard(QuilloraTutorialFolder&, int card) override { showCard(card); }
  void screenDidChange();
  void fitContent();
  QPointF pictureInTheMiddle() const;  // its centre
  void enlargeMovie();
  void showMovie();
  void currentPlayerClose();

  const Ref<QuilloraCommunicationFolder> folder_;
  const Delegate<OpenFolderDelegate> gallery_;
  const Ref<View> root_;
  Ref<ScrollView> row_;
  RowSpacing spacing_;
  Ref<Button> closeButton_;
  QList<Ref<QuilloraCommunicationFolderItem>> cards_;
  int currentPage_ = 0, pageWhenStartedDragging_ = 0;
  Ref<MovieView> player_;
};
