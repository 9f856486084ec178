#pragma once
#include <functional>

#include "engine/geometry.h"

namespace engine {

// How one or two fingers move, scale and turn a sticker. Everything here is in view points.
class StickerGesture {
 public:
  explicit StickerGesture(Vec2 centre = {}, Vec2 scale = {1, 1})
      : centre_(centre), held_(centre), home_(centre), scale_(scale) {}

  Vec2 GetCentre() const { return centre_; }
  Vec2 GetScale() const { return scale_; }
  float GetRotation() const { return rotation_; }
  // Over its home, untouched or back again.
  bool IsUnchanged() const { return unchanged_; }
  // Never scaled or turned, so that its pixels can be laid down one to one.
  bool IsPixelAligned() const { return pixelAligned_; }
  bool IsTouched() const { return touched_; }
  bool IsOutlineVisible() const { return outlineVisible_; }  // not while it moves

  // The canvas was moved or zoomed below it.
  void FollowCanvas(const std::function<Vec2(Vec2)>& moved, float zoom);

  void ScaleAbout(Vec2 fixed, float step);  // by a wheel

  void BeginTransform(Vec2 touch);
  void TouchMoved(Vec2 touch);
  void TouchEnded(Vec2 touch);

  void SecondTouchBegan(Vec2 touch, bool trembles = true);
  void SecondTouchMoved(Vec2 touch);
  void SecondTouchEnded();
  // Once a frame. When two fingers begin to push before they scale or turn, the sticker leaves its pixels
  // behind and goes on as a copy: leaveCopy lays them down where the sticker is at that moment.
  void ApplyTwoFinger(const std::function<void()>& leaveCopy);

 private:
  void Drag(Vec2 touch);
  void Hold(Vec2 centre);  // home draws it from there when it is near
  bool SnapsHome(Vec2 centre) const;
  void TwoFingerUpdate(Vec2 first, Vec2 second, const std::function<void()>& leaveCopy);

  // Smoothing and thresholds that tell an intended pinch, turn or push from trembling fingers.
  struct TwoFinger {
    bool trembles = true, pinching = false, turning = false;
    float distance = 0, smoothedPinch = 0;
    Vec2 direction;
    float smoothedAngle = 0;
    Vec2 middle, offset;  // between the fingers when both were down, and how far that was from the centre
    float smoothedTravel = 0;
    Vec2 startScale;
    float startRotation = 0;
  };

  Vec2 centre_, held_;  // where it is shown, and where the hand holds it
  Vec2 home_, scale_;
  float rotation_ = 0;
  bool unchanged_ = true, pixelAligned_ = true, snaps_ = true;

  bool touched_ = false, dragging_ = false, twoFingers_ = false, outlineVisible_ = true;
  Vec2 last_, current_, second_;
  TwoFinger two_;
};

}  // namespace engine
