#include "ui/grid/grid_image_view.h"

#include <QLoggingCategory>

#include "document/cloud/cloud_drive.h"
#include "kit/animate.h"
#include "ui/common/look.h"
#include "ui/grid/grid_orientation.h"

namespace {
Q_LOGGING_CATEGORY(log, "quillora.grid", QtInfoMsg)

constexpr QSizeF kPlus(40, 40), kUnreadable(40, 40);
constexpr QPointF kCheckInset(26, 26), kCornerInset(27, 27);  // of their centres
constexpr double kThumbnailScale = 2, kOutline = 2.5;
}  // namespace

QuilloraGridImageView::QuilloraGridImageView(GridEntry given, const GridParameters& look)
    : entry(std::move(given)), look_(look), subImageView_(make<ImageView>()) {
  if (entry.drawing.ignoreStartOrientation) entry.drawing.orientation = Orientation::Upright;
  subImageView_->setContentMode(Fill::AspectFill);
  subImageView_->setClipsToBounds(true);
  addSubview(subImageView_);
  setImage(entry.image);
  setPlusPreviewVisible(entry.showNewIcon);
}

// --- Its shape ---------------------------------------------------------------------------------------------------

QSizeF QuilloraGridImageView::shape() const {
  if (!entry.image.isNull()) return entry.image.size();
  return isQuarterTurn(entry.drawing.orientation) ? entry.drawing.size.transposed() : entry.drawing.size;
}

void QuilloraGridImageView::turn(Orientation by) {
  NoAnimation none;
  entry.drawing.orientation = orientationAfter(entry.drawing.orientation, by);
  setImage(turned(image(), by));
  if (!entry.image.isNull()) entry.image = image();
  if (reading_) read(ThumbnailSize::Cell, Priority::Normal);  // that one would come the old way round
  if (isQuarterTurn(by)) setBounds({{}, bounds().size().transposed()});
  setTransform(transformForOrientation(by).inverted() * transform());
}

// --- Between cell and canvas -------------------------------------------------------------------------------------

QSizeF QuilloraGridImageView::sizeOnCanvas(QSizeF canvas, Orientation turn) const {
  const QSizeF picture = isTile() ? image().size() : shape();
  if (isQuarterTurn(turn)) canvas.transpose();
  return picture.isEmpty() ? canvas : picture.scaled(canvas, Qt::KeepAspectRatio);
}

// The picture is drawn once, all of it, and scaled; the view is a window on it that opens or closes.
void QuilloraGridImageView::holdWholePicture(QSizeF size) {
  NoAnimation none;
  holdsWholePicture_ = true;
  dressPaper();
  subImageView_->setBounds({{}, size});
  pose(bounds().size(), center(), transform());
}

void QuilloraGridImageView::pose(QSizeF size, QPointF center, const QTransform& transform) {
  setBounds({{}, size});
  setCenter(center);
  setTransform(transform);
  const double across = size.width() / subImageView_->width(), down = size.height() / subImageView_->height();
  const double scale = fitsPicture_ ? std::min(across, down) : std::max(across, down);
  subImageView_->setCenter(bounds().center());
  subImageView_->setTransform(QTransform::fromScale(scale, scale));
}

void QuilloraGridImageView::growToCanvas(QRectF canvas) {
  loop().cancel(this, "in its cell");
  setUnreadable(false);
  const QSizeF size = sizeOnCanvas(canvas.size(), Orientation::Upright);
  holdWholePicture(size);
  pose(size, canvas.center(), {});
}

void QuilloraGridImageView::shrinkFromCanvas(QRectF canvas, Orientation orientation, double seconds) {
  const QSizeF cell = bounds().size();
  const QPointF place = center();
  const QTransform own = transform();
  const Orientation turn = turnBetween(entry.drawing.orientation, orientation);
  const QSizeF size = sizeOnCanvas(canvas.size(), turn);
  holdWholePicture(size);
  {
    NoAnimation none;
    pose(size, canvas.center(), transformForOrientation(turn));
  }
  animate({.seconds = seconds}, [&] { pose(cell, place, own); });
  loop().after(seconds, this, "in its cell", [this] {
    holdsWholePicture_ = false;
    dressPaper();
    setUnreadable(read_ && image().isNull());
    layoutSubviews();
  });
}

// --- Its look ----------------------------------------------------------------------------------------------------

void QuilloraGridImageView::setRounded(bool rounded) {
  rounded_ = rounded;
  dressPaper();
}

void QuilloraGridImageView::removeShadow() {
  look_.shadowOpacity = 0;
  dressPaper();
}

void QuilloraGridImageView::setFitsPicture(bool fits) {
  if (std::exchange(fitsPicture_, fits) == fits) return;
  dressPaper();
  setNeedsLayout();
}

void QuilloraGridImageView::dressPaper() {
  NoAnimation none;
  QColor shade = look_.shadowColor;
  shade.setAlphaF(float(shade.alphaF() * look_.shadowOpacity));
  const bool outline = plusPreviewVisible();  // a white sheet would pass for a drawing that is empty
  const Shadow shadow = outline ? Shadow() : Shadow{shade, look_.shadowRadius, look_.shadowOffset};
  // The view's own shadow falls the same way however it is turned, but a fitted picture doesn't fill the view.
  setShadow(fitsPicture_ ? Shadow() : shadow);
  subImageView_->setShadow(fitsPicture_ ? shadow : Shadow());
  // White paper until the picture arrives, and under the lines of a colouring book.
  QColor paper = image().isNull() || entry.drawing.block ? QColor(Qt::white) : look_.itemBackgroundColor;
  if (unreadable_) paper = colorNamed("well");
  if (outline) paper = QColor();
  setBorderColor(colorNamed("outline"));
  setBorderWidth(outline ? kOutline : 0);
  setBackgroundColor(fitsPicture_ ? QColor() : paper);
  subImageView_->setBackgroundColor(fitsPicture_ ? paper : QColor());
  setCornerRadius(rounded_ ? look_.cornerRadius : 0);
  subImageView_->setCornerRadius(holdsWholePicture_ ? 0 : cornerRadius());
  setClipsToBounds(holdsWholePicture_);
  subImageView_->setHidden(image().isNull() && !fitsPicture_);  // or an empty picture of its size would be painted
}

void QuilloraGridImageView::setChecked(bool checked) {
  if (checked && !check_) {
    check_ = make<ImageView>(imageNamed("selected.checkmark.red.disk"));
    addSubview(check_);
    setNeedsLayout();
  }
  if (check_) check_->setHidden(!checked);
}

void QuilloraGridImageView::setPlusPreviewVisible(bool visible) {
  if (visible && !plusPreview_) {
    plusPreview_ = make<ImageView>(imageNamed("ql20.plus", kPlus).asTemplate());
    addSubview(plusPreview_);
    setNeedsLayout();
  }
  if (plusPreview_) plusPreview_->setHidden(!visible);
  dressPaper();
}

// A white sheet would pass for an empty drawing, and be deleted as one.
void QuilloraGridImageView::setUnreadable(bool unreadable) {
  unreadable = unreadable && !entry.drawing.isWaiting;
  if (unreadable == bool(unreadable_)) return;
  if (unreadable) {
    unreadable_ = make<ImageView>(imageNamed("icon.help", kUnreadable).tinted(colorNamed("quiet")));
    addSubview(unreadable_);
    setNeedsLayout();
  } else {
    std::exchange(unreadable_, nullptr)->removeFromSuperview();
  }
  dressPaper();
}

void QuilloraGridImageView::updateCloudMark() {
  if (cloudMark_) std::exchange(cloudMark_, nullptr)->removeFromSuperview();
  if (entry.drawing.showUbiquitousIcon) return;
  const char* const name = image().isNull() ? "iCloudSync.WaitingForPreview" : "iCloudSync.files";
  cloudMark_ = make<ImageView>(imageNamed(name));
  addSubview(cloudMark_);
  setNeedsLayout();
}

void QuilloraGridImageView::layoutSubviews() {
  NoAnimation none;
  const QRectF paper = fitsPicture_ && !shape().isEmpty() ? fitted(shape(), bounds(), Fill::AspectFit) : bounds();
  if (!holdsWholePicture_) {
    subImageView_->setTransform({});
    subImageView_->setFrame(paper);
  }
  for (const auto& mark : {plusPreview_, unreadable_})
    if (mark) mark->setCenter(paper.center());
  if (cloudMark_) cloudMark_->setCenter(image().isNull() ? paper.center() : paper.topLeft() + kCornerInset);
  if (check_) check_->setCenter(bounds().bottomRight() - kCheckInset);
  if (corner) corner->setCenter(bounds().bottomRight() - kCornerInset);
}

// --- Its picture -------------------------------------------------------------------------------------------------

void QuilloraGridImageView::setImage(const Image& image) {
  subImageView_->setImage(image);
  if (!image.isNull()) setUnreadable(false);
  updateCloudMark();
  dressPaper();
}

Ref<QuilloraGridImageView> QuilloraGridImageView::twin() const {
  NoAnimation none;
  auto twin = make<QuilloraGridImageView>(entry, look_);
  twin->entry = entry;
  twin->read_ = read_;
  twin->setFitsPicture(fitsPicture_);
  twin->setImage(image());
  twin->setBounds(bounds());
  twin->setCenter(center());
  return twin;
}

void QuilloraGridImageView::update(const DrawingEntry& drawing) {
  if (drawing.orientation != entry.drawing.orientation)
    turn(turnBetween(entry.drawing.orientation, drawing.orientation));
  // Another device has saved it: the picture that came from the canvas is old, and dates tell nothing.
  if (!entry.drawing.ubiquitousUrl.isEmpty() && entry.drawing.ubiquitousUrl != drawing.ubiquitousUrl) showOwnPicture();
  entry.drawing = drawing;
  updateCloudMark();
  if (read_ || reading_) load(Priority::Normal);
}

void QuilloraGridImageView::showOwnPicture() {
  entry.image = {};
  read_ = QDateTime();
}

bool QuilloraGridImageView::isDelayed() const { return entry.image.isNull() && !reading_ && !read_; }

void QuilloraGridImageView::load(Priority priority) { read(ThumbnailSize::Cell, priority); }

void QuilloraGridImageView::loadPreview() {
  if (entry.drawing.block) return;
  read_.reset();  // both files may have one date
  read(ThumbnailSize::Screen, Priority::High);
}

void QuilloraGridImageView::read(ThumbnailSize size, Priority priority) {
  if (!entry.image.isNull()) return;
  reading_ = std::make_shared<Thumbnail>();
  const std::weak_ptr<Thumbnail> wanted = reading_;
  const auto job = [wanted, size, drawing = entry.drawing, known = read_.value_or(QDateTime())] {
    if (const auto thumbnail = wanted.lock()) *thumbnail = readThumbnail(drawing, size, known);
  };
  const auto then = [wanted, self = Weak<QuilloraGridImageView>(this)] {
    const auto thumbnail = wanted.lock();
    if (self && thumbnail && thumbnail == self->reading_) self->loadDelayedView(*thumbnail);
  };
  if (entry.drawing.ubiquitousUrl.isEmpty()) return loop().work(priority, job, then);
  qCDebug(log, "Loading ubiquitous URL: %s", qPrintable(entry.drawing.ubiquitousUrl));
  cloudDrive().read(job, then);  // a drive that hangs must not take all workers
}

void QuilloraGridImageView::loadDelayedView(const Thumbnail& thumbnail) {
  read_ = thumbnail.date;
  // A picture that is there stays when its file can't be read: the package may be being replaced.
  if (!thumbnail.picture.isNull() && entry.image.isNull()) setImage(Image(thumbnail.picture, kThumbnailScale));
  setUnreadable(image().isNull() && !holdsWholePicture_);
  reading_.reset();
}

void QuilloraGridImageView::unload() {
  if (!entry.image.isNull() || (isDelayed() && image().isNull())) return;
  reading_.reset();
  read_.reset();
  setImage({});
}
