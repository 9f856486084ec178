#include "extras/envelope/stamp_view.h"

#include "kit/animate.h"
#include "kit/input/gesture.h"
#include "services/app.h"
#include "ui/common/play_audio.h"

namespace {
constexpr QRectF kAtRest(0, 0, 100, 100), kHeld(0, 0, 110, 110);
}

StampView::StampView(StampRule stampRule, QPointF home, Envelope envelope)
    : ImageView(kAtRest),
      rule(std::move(stampRule)),
      home_(home),
      envelope_(std::move(envelope)),
      highlight_(make<ImageView>(kAtRest)) {
  setName("stamp." + rule.name);
  setImage(imageNamed("share.stamp." + rule.name));
  setUserInteractionEnabled(true);
  highlight_->setImage(imageNamed("share.stamp.highlight"));
  highlight_->setAutoresizingMask(FlexibleWidth | FlexibleHeight);
  addSubview(highlight_);
  goHome();
  const auto pan = make<Pan>();
  pan->on(this, "move", [this](Gesture& gesture) { moveStamp(static_cast<Pan&>(gesture)); });
  addGestureRecognizer(pan);
}

void StampView::goHome() {
  isReady = false;
  setCenter(home_);
  setTransform({});
  putDown();
}

void StampView::putDown() {
  setBounds(kAtRest);
  highlight_->setAlpha(0);
}

void StampView::pickUp(Pan& pan) {
  if (rule.isSetUp && !rule.isSetUp()) {
    playAudio("no01", "aif");
    pan.setEnabled(false);  // which cancels it
    return pan.setEnabled(true);
  }
  superview()->bringSubviewToFront(this);
  grabOffset_ = center() - pan.locationInView(superview());
  const double degrees = std::uniform_int_distribution(-5, 4)(app().random);
  animate({.touches = true}, [&] {
    setBounds(kHeld);
    setTransform(QTransform().rotate(degrees));
    highlight_->setAlpha(1);
  });
}

void StampView::moveStamp(Pan& pan) {
  if (pan.state() == Gesture::Began) return pickUp(pan);
  if (pan.state() == Gesture::Changed) return setCenter(pan.locationInView(superview()) + grabOffset_);
  if (pan.state() != Gesture::Ended || !envelope_.dropZone().contains(frame()))
    return animate({}, [this] { goHome(); });
  animate({}, [this] { putDown(); });
  isReady = false;  // dropping it again is the way to other words
  envelope_.dropped(*this);
}
