#pragma once
// One drawing on a sheet of drawings: its picture, a tick when it is chosen, and a button in its corner.

#include <QDateTime>

#include "document/drawing_entry.h"
#include "kit/control.h"

struct GridEntry {
  QString key;  // tells drawings apart, also after a change of their order: the package; empty: the new-drawing tile
  DrawingEntry drawing;
  Image image;  // shown at once, instead of the drawing's own thumbnail
};

class QuilloraGridImageView : public View {
 public:
  explicit QuilloraGridImageView(GridEntry entry);
  GridEntry entry;
  Ref<View> corner;        // a button in its lower right corner
  bool isNewCopy = false;  // its package is being made

  QSizeF shape() const;  // restrained, as it is shown: turned drawings are turned
  bool isTile() const { return entry.key.isEmpty(); }
  // As it looks when the canvas shows it in a rectangle of this size: the canvas doesn't know quarter turns, and a cell
  // cuts what isn't 4:3.
  QTransform asOnCanvas(QSizeF canvas) const;
  void setRounded(bool rounded);  // not as a whole screen
  void setChecked(bool checked);
  void turn(int quarters);  // clockwise; it stays on the screen as it is

  Image image() const { return picture_->image(); }
  void setImage(const Image& image);
  void showSameAs(const QuilloraGridImageView& other);
  bool isDelayed() const;  // its thumbnail has to be read yet
  void load();             // in the background
  void loadPreview();      // the large picture, for a drawing that grows to the whole screen
  void unload();

  void layoutSubviews() override;

 private:
  Ref<ImageView> picture_, check_;
  QDateTime read_;   // the thumbnail's date when it was
  int request_ = 0;  // a picture that arrives for an earlier one is dropped
  bool waiting_ = false;
};
