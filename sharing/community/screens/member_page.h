#pragma once
// A poster's page: name, badges and counts, and a strip of the poster's drawings that begins at the one that was
// tapped.

#include <map>

#include "kit/controller.h"
#include "sharing/community/screens/badges.h"
#include "sharing/community/screens/record_controls.h"
#include "sharing/community/screens/single_drawing_view.h"
#include "ui/common/look.h"

class QuilloraCommunityDrawingViewController : public Controller, public ScrollDelegate {
 public:
  using Drawing = QuilloraCommunitySingleDrawingView;
  using Import = decltype(Drawing::Actions::import_);
  explicit QuilloraCommunityDrawingViewController(Import import_);

  void callWithRecord(const Record& post, ImageView& thumbnail);  // it flies into the page, and is hidden meanwhile
  void OnGoBack();
  void escapePressed() override { OnGoBack(); }
  void loadView() override;

  void scrollViewDidScroll(ScrollView&) override;
  void scrollViewWillBeginDragging(ScrollView&) override;
  void scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) override;

 private:
  void addHead();
  void addProButton();
  void updateImageInfos();
  void getUserInfos();
  void updateUserInfos(const Record& user);
  void updateUserInfosWithRecords(const Records& posts);
  void showCounts(const QString& posts, const QString& likes);

  void addUserDrawings(Records posts);
  void addMoreDrawings();
  void updateContentSize();
  void screenDidChange();
  void moveToSubview(int index);
  void turn(int by);
  double offsetOf(int index) const;
  int getTargetIndex(double offset) const;
  void setActiveSubview(int index);
  void updateCreatedSubview(int index);
  Drawing::Actions drawingActions(int index);
  void drawingWasRotated(const QString& post);
  void resetScrollContent();
  void showImportHelp();

  void openAnimationWithImageStartFrame(QRectF start);
  Ref<ImageView> addFlyingPicture(const Image& image, QRectF frame);
  Drawing& drawingInView() const { return *singleRecordsSubiews_.at(currentSubview_); }

  QuilloraCommunityFolder& communityDataBase_;
  Record opened_;
  Import import_;
  Weak<ImageView> thumbnail_;
  Ref<View> mainView_, head_;  // head: what tells of the poster
  Ref<Label> postCountLabel_, likesCountLabel_;
  Ref<QuilloraCommunityUserBadges> userBadgeView_;
  Ref<QuilloraCommunityRecordKeyButton> unproButton_;  // moderators only
  Ref<DrawingPimmScrollView> drawingsScrollView_;
  Records posts_;
  std::optional<RecordQuery> nextPosts_;
  QList<QRectF> frames_;                              // of their pictures, in the strip
  std::map<int, Ref<Drawing>> singleRecordsSubiews_;  // those near the middle
  int currentSubview_ = 0, dragStart_ = 0;
  bool countsAreFinal_ = false, helpWasOffered_ = false, leaving_ = false;
};
