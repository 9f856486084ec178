#pragma once
// A stamp that is dragged from its home into the envelope, and out again.

#include "extras/envelope/stamps.h"
#include "kit/controls/control.h"

class Pan;

class StampView : public ImageView {
 public:
  struct Envelope {
    std::function<QRectF()> dropZone;  // in the stamp's superview
    std::function<void(StampView&)> dropped;
  };
  StampView(StampRule rule, QPointF home, Envelope envelope);

  const StampRule rule;
  bool isChosen() const { return center() != home_; }
  bool isReady = false;  // it lies in the envelope, and all its questions are answered
  void goHome();

 private:
  void moveStamp(Pan& pan);
  void pickUp(Pan& pan);
  void putDown();

  const QPointF home_;
  const Envelope envelope_;
  const Ref<ImageView> highlight_;
  QPointF grabOffset_;
};
