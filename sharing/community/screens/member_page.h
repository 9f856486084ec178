#pragma once
// A poster's page: name, badges and counts, and a strip of the poster's drawings that begins at the one that was
// tapped.

#include <map>

#include "kit/controller.h"
#include "sharing/community/screens/single_drawing_view.h"
#include "ui/common/look.h"

class QuilloraCommunityDrawingViewController : public Controller, public ScrollDelegate {
 public:
  using Drawing = QuilloraCommunitySingleDrawingView;
  using Import = decltype(Drawing::Actions::import_);
  QuilloraCommunityDrawingViewController(const Record& post, Import import_);

  void callWithThumbnail(ImageView& thumbnail);  // it flies into the page, and is hidden meanwhile
  void onGoBack();
  void escapePressed() override { onGoBack(); }
  void loadView() override;

  void scrollViewDidScroll(ScrollView&) override;
  void scrollViewWillBeginDragging(ScrollView&) override;
  void scrollViewWillEndDragging(ScrollView&, QPointF velocity, QPointF& target) override;

 private:
  void addHead();
  void addProButton();
  void getUserInfos();
  void showCounts(const QString& posts, const QString& likes);
  void addUserDrawings(Records posts);
  int getTargetIndex(double offset) const;
  double offsetOf(int index) const;
  void setActiveSubview(int index);
  Drawing::Actions drawingActions(int index);
  void showImportHelp();
  Ref<ImageView> addFlyingPicture(const Image& image, QRectF frame);

  QuilloraCommunityFolder& folder_;
  Record opened_;
  Import import_;
  Weak<ImageView> thumbnail_;
  Ref<View> mainView_;
  Ref<Label> postCountLabel_, likesCountLabel_;
  Ref<DrawingPimmScrollView> drawingsScrollView_;
  Records posts_;
  QList<QRectF> frames_;                  // of their pictures, in the strip
  std::map<int, Ref<Drawing>> drawings_;  // those near the middle
  int currentSubview_ = 0, dragStart_ = 0;
  bool countsAreFinal_ = false, helpWasOffered_ = false, leaving_ = false;
};
