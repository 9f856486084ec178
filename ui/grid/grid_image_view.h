#pragma once
// One drawing on a sheet of drawings: its picture, its marks, and a button in its corner. The picture is turned, the
// view isn't: at rest it has no transform, so marks and buttons stand upright by themselves.

#include "kit/controls/control.h"
#include "services/loop.h"
#include "ui/grid/grid_layout.h"
#include "ui/grid/grid_thumbnail.h"

struct GridEntry {
  QString key;  // tells drawings apart, also after a change of their order: the package; empty: the new-drawing tile
  DrawingEntry drawing;
  Image image;               // shown at once and as it is, instead of the drawing's own thumbnail
  bool showNewIcon = false;  // a plus, in the view's tint
};

class QuilloraGridImageView : public View {
 public:
  QuilloraGridImageView(GridEntry entry, const GridParameters& look);
  GridEntry entry;
  Ref<View> corner;        // a button in its lower right corner
  bool isNewCopy = false;  // its package is being made; until then it has its original's entry

  bool isTile() const { return entry.key.isEmpty(); }
  QSizeF shape() const;       // of the whole picture, as it is turned
  void turn(Orientation by);  // entry and picture are turned and the transform back: it looks as before

  // A cell cuts what isn't 4:3, a canvas shows all of it. `canvas` is in the superview.
  void growToCanvas(QRectF canvas);  // inside animate(); the canvas shows it turned as the sheet does
  void shrinkFromCanvas(QRectF canvas, Orientation orientation, double seconds);  // to the place that it has now

  void setRounded(bool rounded);  // not as a whole screen
  void removeShadow();
  void setFitsPicture(bool fits);  // shows all of it, instead of filling the cell
  void setChecked(bool checked);
  bool plusPreviewVisible() const { return plusPreview_ && !plusPreview_->hidden(); }
  void setPlusPreviewVisible(bool visible);

  // Of a drawing in the cloud that hasn't arrived: in its corner when its picture is there, else in its middle.
  bool iCloudIconVisible() const { return cloudMark_ && !image().isNull(); }
  bool iCloudPreviewVisible() const { return cloudMark_ && image().isNull(); }

  Image image() const { return subImageView_->image(); }
  void setImage(const Image& image);
  Ref<QuilloraGridImageView> twin() const;   // looks the same, and stands in the same place
  void update(const DrawingEntry& drawing);  // as its folder lists it now; it may have been turned or drawn on
  void showOwnPicture();                     // from now on, not that of the canvas
  bool isDelayed() const;                    // its thumbnail has to be read yet
  void load(Priority priority);              // in the background
  void loadPreview();                        // the large picture, for a drawing that grows to the whole screen
  void unload();

  void layoutSubviews() override;

 private:
  void read(ThumbnailSize size, Priority priority);
  void loadDelayedView(const Thumbnail& thumbnail);
  QSizeF sizeOnCanvas(QSizeF canvas, Orientation turn) const;
  void holdWholePicture(QSizeF size);
  void pose(QSizeF size, QPointF center, const QTransform& transform);
  void setUnreadable(bool unreadable);
  void updateCloudMark();
  void dressPaper();

  GridParameters look_;
  Ref<ImageView> subImageView_, plusPreview_, check_, unreadable_, cloudMark_;
  bool fitsPicture_ = false, rounded_ = true;
  bool holdsWholePicture_ = false;      // on its way to or from the canvas
  std::shared_ptr<Thumbnail> reading_;  // where a worker puts the picture; dropping it calls the work off
  std::optional<QDateTime> read_;       // its thumbnail has been read, if in vain: the date of the file
};
