#pragma once
// Whole areas: the bucket, the lasso that the host turns into polygons, masks, and a fill that spreads from its point.

#include "engine/geometry.h"
#include "engine/host.h"

namespace engine {

class DrawingRenderer;
class Layer;

class Fills {
 public:
  explicit Fills(DrawingRenderer& renderer) : renderer_(renderer) {}

  // Run inside a frame.
  void SetMaskPixels(const Bytes& rgba);
  void SetMaskFileName(const std::string& name);
  void EraseLayerWithMask(int index, const Bytes& rgba);
  void EraseLayerWithPaths(int index, const std::vector<float>& points, const std::vector<PathInfo>& paths);
  struct Bucket {
    int layer = 0;
    std::vector<FillGrain> grains;
    float x = 0, y = 0, opacity = 1, grainRotation = 0, grainScale = 1;
  };
  void FillLayerWithColorAtPosition(const Bucket& bucket);

  void SetTesselationListener(HostHandler listener) { listener_ = std::move(listener); }
  void SetTesselationResult(TesselationResult result);
  void SetCutting(bool on) { trimLasso_ = on; }

  // The outline of a lasso stroke, told by the stroke renderer; the frame draws it over the view.
  void BeginLasso();
  Rect AddLassoPoint(Vec2 canvasPoint);  // canvas points to show anew
  void FinishLasso();                    // asks the host for polygons and fills them into the drawing layer
  void CancelLasso();
  void DrawLassoOutline();

  void StartFillAnimation(float x, float y);
  void PlayFillAnimation();
  void StopFillAnimation();
  bool IsFillAnimationRunning() const;
  // What is shown in place of the current layer, one step further with each frame; null: the layer itself.
  const Layer* AdvanceFillAnimation();

  void Reset();

 private:
  DrawingRenderer& renderer_;
  HostHandler listener_;
  bool trimLasso_ = true;
};

}  // namespace engine
