#pragma once
// Pixels lifted off their layer, which the user moves, turns and scales before they are laid down again.

#include <memory>

#include "engine/host.h"
#include "engine/layer.h"

namespace engine {

class DrawingRenderer;
class Sticker;

class StickerHolder {
 public:
  explicit StickerHolder(DrawingRenderer& renderer);
  ~StickerHolder();

  // Run inside a frame.
  void CreateFromLayer(int index);
  // From pixels (first row on top) that a cut has lifted, with its outlines.
  void CreateFromPixels(int width, int height, std::vector<std::uint8_t> rgba, const std::vector<float>& points,
                        const std::vector<PathInfo>& paths);
  void CommitPending();  // lays it down, when there is one; whoever draws into or undoes layers calls it first
  void Remove();
  void GetPNG(const HostHandler& handler);

  bool Exists() const { return sticker_ != nullptr; }
  bool IsUnmoved() const;
  bool HitTest(Vec2 viewPoint) const;
  bool SetOutlineSpeed(float step);

  // A gesture: the first finger is the stroke input's, the second comes here.
  bool gesture = false;
  void FollowTouch();  // one frame of it
  void EndGesture();
  void OnSecondTouchBegan(float x, float y);
  void OnSecondTouchMoved(float x, float y);
  void OnSecondTouchEnded(float x, float y);

  void MoveWithCanvas(const Rect& oldFrame, const Rect& newFrame);  // pixels of the view
  void Draw(const Layer& destination);                              // over what is there
  void DrawOutline();                                               // over the view

 private:
  DrawingRenderer& renderer_;
  std::unique_ptr<Sticker> sticker_;
};

}  // namespace engine
