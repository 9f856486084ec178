#pragma once
// Pixels lifted off their layer, which the user moves, turns and scales before they are laid down again.

#include <memory>

#include "engine/host.h"
#include "engine/layers/layer.h"

namespace engine {

class DrawingRenderer;
class Sticker;

class StickerHolder {
 public:
  explicit StickerHolder(DrawingRenderer& renderer);
  ~StickerHolder();

  // Run inside a frame.
  void CreateFromLayer(int index);
  // From what a cut is about to erase from the layer (its size, first row on top), and the outlines of the cut. False
  // when there is nothing to grab: then the layer stays as it is.
  [[nodiscard]] bool CreateFromCut(int layer, Image image, std::vector<std::vector<Vec2>> canvasPaths);
  // Lays it down, when there is one; whoever draws into or undoes layers calls it first. True when that has
  // taken the lifting back, which the user sees as a step undone.
  bool CommitPending();
  // As if it had never been lifted. What two fingers have left behind of it stays.
  void Cancel();
  void Remove();
  void GetPNG(const HostHandler& handler);

  bool Exists() const { return sticker_ != nullptr; }
  bool IsUnmoved() const;
  bool HitTest(Vec2 viewPoint) const;
  Rect Area() const;  // canvas points that it and its outline cover
  bool SetOutlineSpeed(float step);

  // A gesture: the first finger is the stroke input's, the second comes here.
  bool gesture = false;
  void FollowTouch();  // one frame of it
  void EndGesture();
  void OnSecondTouchBegan(float x, float y, bool trembles);
  void OnSecondTouchMoved(float x, float y);
  void OnSecondTouchEnded(float x, float y);

  void ScaleAbout(Vec2 viewPoint, float step);
  void MoveWithCanvas(const Rect& oldFrame, const Rect& newFrame);                        // pixels of the view
  void Draw(const Layer& destination, GLenum blendDestination = GL_ONE_MINUS_SRC_ALPHA);  // over what is there
  void MoveOutline();        // its dashes, by a frame's step
  void DrawOutline() const;  // over the view

 private:
  void Lift(Image image, int layer);
  bool LayDown();
  Vec2 ViewPoint(float x, float y) const;

  DrawingRenderer& renderer_;
  std::unique_ptr<Sticker> sticker_;
  float antPhase_ = 0;  // of all outlines, so that a new one goes on where the last one was
};

}  // namespace engine
