#include "screens/drawing/tools/pipette_manager.h"

#include <cmath>

#include "document/engine_images.h"
#include "kit/overlay.h"
#include "ui/canvas/quillora_view.h"

// Lies between canvas and controls, and takes the touches.
class PipetteManager::Glass : public View {
 public:
  Glass(QRectF frame, PipetteManager& manager) : View(frame), manager_(&manager) { multipleTouchEnabled = false; }

 private:
  void touchesBegan(const Touches& touches, const TouchEvent& event) override { touchesMoved(touches, event); }
  void touchesMoved(const Touches& touches, const TouchEvent&) override {
    if (manager_) manager_->follow(*touches.first());
  }
  void touchesEnded(const Touches&, const TouchEvent&) override {
    if (manager_) manager_->popPipetteViewController();
  }
  void touchesCancelled(const Touches&, const TouchEvent&) override {
    if (manager_) manager_->cancel();
  }

  Weak<PipetteManager> manager_;
};

void PipetteManager::pushPipetteViewControllerWithDelegate(Delegate<QuilloraPipetteViewControllerDelegate> delegate) {
  View* screen = canvas_.superview();
  if (pipette_ || !screen || canvas_.state() != QuilloraView::Idle) return;
  answers_.shownChanged(true);
  glass_ = make<Glass>(screen->bounds(), *this);
  screen->insertSubviewAboveSubview(glass_, &canvas_);
  pipette_ = make<QuilloraPipetteViewController>();
  pipette_->delegate = delegate;
  pipette_->manager = this;
  pipette_->view().setCenter(screen->bounds().center());
  glass_->addSubview(pipette_->viewRef());
  presentOverlay(*glass_, {.cancel = [this] { cancel(); }, .modal = false});
}

void PipetteManager::follow(const Touch& touch) {
  if (!pipette_) return;
  if (drawing_.isNull()) drawing_ = previewImage();
  const QRectF frame = canvas_.quilloraFrame();
  const QPointF p = touch.locationInView(&canvas_) * canvas_.contentScaleFactor() - frame.topLeft();
  const QPoint pixel(int(std::floor(p.x() * drawing_.width() / frame.width())),
                     int(std::floor(p.y() * drawing_.height() / frame.height())));
  const QColor color = drawing_.valid(pixel) ? drawing_.pixelColor(pixel) : QColor(Qt::transparent);
  pipette_->updatePosition(touch.locationInView(glass_.get()), color);
}

void PipetteManager::cancel() {
  if (pipette_) pipette_->cancel();
  popPipetteViewController();
}

void PipetteManager::popPipetteViewController() {
  const auto pipette = std::exchange(pipette_, nullptr);
  if (!pipette) return;
  std::exchange(glass_, nullptr)->removeFromSuperview();  // it reports its colour as it disappears
  drawing_ = {};
  answers_.shownChanged(false);
}

void PipetteManager::pipetteDidDismiss(QuilloraPipetteViewController&, const ColorComponents& color) {
  if (color[3] > 0) answers_.picked(opaqueColor(color));
}
