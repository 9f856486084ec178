#pragma once
// One drawing of the grid: its picture, and below it the controls that its listing offers.

#include "sharing/community/screens/community_grid.h"

class CommunityCell : public View {
 public:
  static constexpr double kControls = 46;  // points below the picture
  CommunityCell(QRectF picture, const Record& post, QuilloraCommunityQueryType type, CommunityGridActions actions);

  std::function<void()> selected;
  QString getRecordName() const { return post_.id; }
  ImageView& picture() const { return *picture_; }
  void offer(const QImage& picture);  // the largest stays

 private:
  void createOnDrawingButtons(QuilloraCommunityQueryType type);
  void updateAdministratorButtons(QuilloraCommunityQueryType type);
  void addControl(Ref<View> control, double x, double scale);
  void select();
  void downloadDrawing(Control& button);
  void whenNoAnswerIsDue(std::function<void()> call);
  void imageDownloaded(const CloudkitImage& result);
  void reportDrawing(Control& button);

  Record post_;
  CommunityGridActions actions_;
  Ref<ImageView> picture_;
};
