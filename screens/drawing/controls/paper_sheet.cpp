#include "screens/drawing/controls/paper_sheet.h"

#include "kit/animate.h"
#include "kit/layout.h"
#include "kit/overlay.h"

namespace {
constexpr double kSlide = 0.5;

QRectF below(QRectF screen) { return screen.translated(0, screen.height()); }
}  // namespace

void PaperSheet::slideIn(bool forNewDrawing) {
  shown_ = true;
  View& sheet = picker_->view();
  picker_->storeState(forNewDrawing);
  {
    NoAnimation none;
    sheet.setFrame(below(root_.bounds()));
    shield_->setFrame(root_.bounds());
    for (View* view : {&sheet, shield_.get()}) view->setAutoresizingMask(kFills);
    root_.addSubview(shield_);
    root_.addSubview(picker_->viewRef());
    picker_->prepareAnimationToOpen();
  }
  animate({.seconds = kSlide}, [&] { sheet.setFrame(root_.bounds()); });
  presentOverlay(sheet, {.cancel = [this] { picker_->cancel(); }, .confirm = [this] { picker_->ok(); }});
  picker_->animateToOpen();
}

void PaperSheet::slideOut() {
  shown_ = false;
  shield_->removeFromSuperview();
  withdrawOverlay(picker_->view());
  animate(
      {.seconds = kSlide}, [&] { picker_->view().setFrame(below(root_.bounds())); },
      [self = Weak<PaperSheet>(this)] {
        if (self && !self->shown_) self->picker_->view().removeFromSuperview();  // it may be on its way back
      });
}
