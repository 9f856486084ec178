#include "kit/controls/control.h"
#include "services/app.h"

ImageView::ImageView(QRectF frame) : View(frame) { setUserInteractionEnabled(false); }

ImageView::ImageView(const Image& image) : ImageView(QRectF(QPointF(), image.size())) { image_ = image; }

void ImageView::setImage(const Image& image) {
  image_ = image;
  setNeedsDisplay();
}

void ImageView::setHighlightedImage(const Image& image) {
  highlightedImage_ = image;
  setNeedsDisplay();
}

void ImageView::setHighlighted(bool highlighted) {
  if (std::exchange(highlighted_, highlighted) != highlighted) setNeedsDisplay();
}

void ImageView::play(const QList<Image>& frames, double seconds, int times) {
  stop();
  if (frames.isEmpty()) return;
  frames_ = frames;
  frame_ = 0;
  timesLeft_ = times;
  setNeedsDisplay();
  loop().every(seconds / double(frames.size()), this, "play", [this] {
    frame_ = (frame_ + 1) % int(frames_.size());
    if (frame_ == 0 && timesLeft_ > 0 && --timesLeft_ == 0) return stop();
    setNeedsDisplay();
  });
}

void ImageView::stop() {
  loop().cancel(this, "play");
  frames_.clear();
  setNeedsDisplay();
}

void ImageView::drawRect(QPainter& painter) {
  Image shown = !frames_.isEmpty()                            ? frames_[frame_]
                : highlighted_ && !highlightedImage_.isNull() ? highlightedImage_
                                                              : image_;
  if (shown.isNull()) return;
  if (shown.isTemplate) shown = shown.tinted(tintColor().isValid() ? tintColor() : app().bundle.color("ink"));
  shown.draw(painter, fitted(shown.size(), bounds(), contentMode()));
}

QSizeF ImageView::sizeThatFits(QSizeF) const { return image_.size(); }
