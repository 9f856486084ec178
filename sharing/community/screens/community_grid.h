#pragma once
// The drawings of a listing, each with its controls. A listing has no end, so only those near the screen have views
// and pictures; of the others the grid knows the place.

#include <map>

#include "kit/controls/widgets.h"
#include "sharing/community/records/community_records.h"
#include "ui/common/look.h"
#include "ui/grid/grid_layout.h"

class CommunityCell;
struct CloudkitImage;

struct CommunityGridActions {
  std::function<void(int index)> didSelectElementAtIndex;
  std::function<void(const Record& post, const QImage& fullSize, QRectF from)> import_;  // `from` is in the window
  std::function<void()> reload;                                                          // a post has gone or changed
  std::function<void()> nearEnd;                                                         // within two screens
};

class CommunityGrid : public DrawingPimmScrollView, public ScrollDelegate {
 public:
  CommunityGrid(QRectF frame, CommunityGridActions actions);

  void reset(QuilloraCommunityQueryType type);  // empty, and at its beginning
  void addMoreContent(const Records& posts);
  bool shows(const Records& posts) const;  // these, and no others
  int numberOfElements() const { return int(posts_.size()); }
  int numberOfViews() const { return int(cells_.size()); }
  const Record& postAtIndex(int index) const { return posts_[index]; }
  ImageView& elementAtIndex(int index) const;  // its picture; only of one that is near the screen
  QRectF firstPlaceAmong(int count) const;     // of a landscape drawing

  void layoutSubviews() override;
  bool wheelMoved(const Wheel& wheel) override;
  void scrollViewDidScroll(ScrollView&) override { updateViews(); }

 private:
  GridLayout layout(const QList<QSizeF>& shapes) const;
  void updateViews();
  void fetchPictures(const QList<int>& indexes);
  void updateCommunityGridviewImage(const CloudkitImage& result);

  CommunityGridActions actions_;
  bool vertical_;
  QSizeF laidOutFor_;
  QuilloraCommunityQueryType type_{};
  Records posts_;
  QList<QSizeF> shapes_;
  QList<QRectF> frames_;
  std::map<int, Ref<CommunityCell>> cells_;
};
