#pragma once
// What the stylus kits send to the canvas beside its touches: the strokes of one, and the pressure of another.

#include "ui/canvas/input/quillora_touch.h"
#include "ui/canvas/stylus/stylus_kits.h"

class KitInput : public Object, public JotStrokeDelegate, public WacomListener {
 public:
  struct Receivers {
    std::function<void(const QuilloraTouch&)> jotSample;
    std::function<void(double raw)> wacomPressure;  // 0 to 1
  };
  KitInput(QuilloraView& canvas, Receivers receivers);  // registers the canvas with the kits

  void jotStylusStrokeBegan(const JotStroke& stroke) override { send(QuilloraTouch::Began, stroke); }
  void jotStylusStrokeMoved(const JotStroke& stroke) override { send(QuilloraTouch::Moved, stroke); }
  void jotStylusStrokeEnded(const JotStroke& stroke) override { send(QuilloraTouch::Ended, stroke); }
  void stylusEvent(const WacomStylusEvent& event) override;

 private:
  void send(QuilloraTouch::State state, const JotStroke& stroke);

  QuilloraView& canvas_;
  Receivers receivers_;
};

// The platform's pen, or a touch that the current kit says is its stylus.
bool isTouchFromStylus(const Ref<Touch>& touch);
// The hand that holds a pen, by its size.
bool isRestingHand(const Ref<Touch>& touch);
// Whether the current kit takes it for the hand. It may think again while the touch lasts.
bool isTouchRejected(const Ref<Touch>& touch);
