#include "screens/drawing/saving/coming_drawing.h"

#include "kit/controls/alert.h"
#include "kit/controls/control.h"
#include "kit/layout.h"
#include "kit/overlay.h"
#include "services/app.h"
#include "ui/canvas/canvas_frame.h"
#include "ui/canvas/quillora_view.h"

namespace {
constexpr double kPatience = 1, kWorthTelling = 0.5;  // seconds
}

void ComingDrawing::come(const QImage& look, double part) {
  part_ = part;
  lastNews_ = loop().now();
  if (!cover_) begin();
  if (progress_) progress_->setProgress(part);
  if (!look.isNull() && cover_->subviews().isEmpty()) show(look);
}

// Over the canvas and below the controls; in the gallery nobody sees it.
void ComingDrawing::begin() {
  View& screen = *canvas_.superview();
  cover_ = make<View>(screen.bounds());
  cover_->setAutoresizingMask(kFills);
  screen.insertSubviewAboveSubview(cover_, &canvas_);
  presentOverlay(*cover_, {});
  begun_ = loop().now();
  tellLater();
}

// At the speed that it had so far, and at least as long as it has stood still.
double ComingDrawing::secondsLeft() const {
  const double now = loop().now();
  return std::max((now - begun_) * (1 / part_ - 1), now - lastNews_);
}

// What waits for an answer stays in reach, such as the greeting of the start. A card that goes at once is no help.
void ComingDrawing::tellLater() {
  loop().after(kPatience, this, "progress", [this] {
    if (isAnswerDue() || secondsLeft() < kWorthTelling) return tellLater();
    progress_ = make<QuilloraAlertView>(QString(), tr("Opening your drawing…"));
    progress_->setProgress(part_);
    progress_->show();
  });
}

void ComingDrawing::show(const QImage& look) {
  auto picture = make<ImageView>(fittedFrame(cover_->bounds().size(), look.size()));
  picture->setImage(Image(look, 1));
  picture->setAutoresizingMask(kStaysCentered);
  cover_->setBackgroundColor(app().bundle.color("r_background"));
  cover_->addSubview(picture);
}

void ComingDrawing::end() {
  loop().cancel(this);
  if (progress_) std::exchange(progress_, nullptr)->dismiss();
  if (cover_) std::exchange(cover_, nullptr)->removeFromSuperview();
}
