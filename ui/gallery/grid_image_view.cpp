#include "ui/gallery/grid_image_view.h"

#include <QFileInfo>
#include <cmath>

#include "document/flatten.h"
#include "services/app.h"
#include "ui/gallery/grid_layout.h"

namespace {
constexpr double kCorner = 12;

// Orientations as quarter turns clockwise, and back.
int turnsOf(int orientation) { return orientation == 1 ? 2 : orientation == 2 ? 1 : orientation == 3 ? 3 : 0; }
int orientationOf(int turns) { return QList<int>{0, 2, 1, 3}[((turns % 4) + 4) % 4]; }

struct Thumbnail {
  QImage picture;
  QDateTime date;
};

// On a worker, turned already, so that the main thread only has to show it. No picture: it is still the known one.
Thumbnail readThumbnail(const DrawingEntry& drawing, const QDateTime& known) {
  Thumbnail read{{}, QDateTime::fromMSecsSinceEpoch(0)};
  if (drawing.block) {
    read.picture = drawing.block();
  } else if (const QFileInfo file(drawing.path); file.exists()) {
    read.date = file.lastModified();
    if (read.date != known) read.picture = QImage(drawing.path);
  }
  read.picture = turnImage(read.picture, drawing.orientation).convertToFormat(QImage::Format_ARGB32_Premultiplied);
  return read;
}
}  // namespace

QuilloraGridImageView::QuilloraGridImageView(GridEntry given) : entry(std::move(given)) {
  picture_ = make<ImageView>();
  picture_->setContentMode(Fill::AspectFill);
  picture_->setClipsToBounds(true);
  picture_->setUserInteractionEnabled(false);
  addSubview(picture_);
  setRounded(true);
  setImage(entry.image);
}

QSizeF QuilloraGridImageView::shape() const {
  QSizeF size = entry.image.isNull() ? entry.drawing.size : entry.image.size();
  if (entry.image.isNull() && entry.drawing.orientation >= 2) size.transpose();
  return restrainSize(size);
}

QTransform QuilloraGridImageView::asOnCanvas(QSizeF canvas) const {
  const int orientation = entry.drawing.orientation;
  QSizeF picture = image().isNull() ? shape() : image().size();
  const QSizeF inCell = picture.scaled(bounds().size(), Qt::KeepAspectRatioByExpanding);
  if (orientation >= 2) picture.transpose();
  const QSizeF whole = picture.scaled(canvas, Qt::KeepAspectRatio);
  const double scale = std::hypot(whole.width(), whole.height()) / std::hypot(inCell.width(), inCell.height());
  return QTransform::fromScale(scale, scale).rotate(orientation == 2 ? -90 : orientation == 3 ? 90 : 0);
}

void QuilloraGridImageView::setRounded(bool rounded) {
  for (View* view : {static_cast<View*>(this), static_cast<View*>(picture_.get())})
    view->setCornerRadius(rounded ? kCorner : 0);
}

void QuilloraGridImageView::setChecked(bool checked) {
  if (checked && !check_) {
    check_ = make<ImageView>(imageNamed("selected.checkmark.red.disk"));
    check_->setUserInteractionEnabled(false);
    addSubview(check_);
    setNeedsLayout();
  }
  if (check_) check_->setHidden(!checked);
}

void QuilloraGridImageView::layoutSubviews() {
  picture_->setFrame(bounds());
  const QPointF end = bounds().bottomRight();
  if (check_) check_->setCenter(end - QPointF(26, 26));
  if (corner) corner->setCenter(end - QPointF(27, 27));
}

void QuilloraGridImageView::turn(int quarters) {
  const Image before = image();
  const Image after(before.pixels.transformed(QTransform().rotate(90 * quarters)), before.scale);
  entry.drawing.orientation = orientationOf(turnsOf(entry.drawing.orientation) + quarters);
  if (!entry.image.isNull()) entry.image = after;
  read_ = {};
  setImage(after);
  const double scale = quarters % 2 ? width() / height() : 1;  // its height was its width
  const double angle = std::atan2(transform().m12(), transform().m11());
  setTransform(QTransform::fromScale(scale, scale).rotateRadians(angle - quarters * M_PI / 2));
}

// --- Its picture ---------------------------------------------------------------------------------------------------

void QuilloraGridImageView::setImage(const Image& image) {
  picture_->setImage(image);
  // Paper until the picture arrives, and under the lines of a colouring book.
  setBackgroundColor(image.isNull() || entry.drawing.block ? QColor(Qt::white) : QColor());
  setShadow({QColor(0, 0, 0, 26), 6, {0, 3}});
}

void QuilloraGridImageView::showSameAs(const QuilloraGridImageView& other) {
  setImage(other.image());
  read_ = other.read_;
}

bool QuilloraGridImageView::isDelayed() const { return entry.image.isNull() && !waiting_ && !read_.isValid(); }

void QuilloraGridImageView::load() {
  if (!entry.image.isNull()) return;
  waiting_ = true;
  auto read = std::make_shared<Thumbnail>();
  loop().work(
      Priority::Normal, [read, drawing = entry.drawing, known = read_] { *read = readThumbnail(drawing, known); },
      [read, request = ++request_, self = Weak<QuilloraGridImageView>(this)] {
        if (!self || self->request_ != request) return;
        self->waiting_ = false;
        self->read_ = read->date;
        if (!read->picture.isNull()) self->setImage(Image(read->picture, 2));
      });
}

void QuilloraGridImageView::loadPreview() {
  if (entry.drawing.block) return;
  entry.drawing.path.replace("Thumbnail.png", "Preview.jpg");
  load();
}

void QuilloraGridImageView::unload() {
  if (!entry.image.isNull() || isDelayed()) return;
  ++request_;
  waiting_ = false;
  read_ = {};
  setImage({});
}
