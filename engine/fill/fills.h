#pragma once
// Whole areas: the bucket, the lasso that the host turns into polygons, masks, and a fill that spreads from its point.

#include <memory>
#include <random>
#include <string>
#include <vector>

#include "engine/brush/color_map.h"
#include "engine/host.h"
#include "engine/layers/layer.h"

namespace engine {

class DrawingRenderer;

class Fills {
 public:
  explicit Fills(DrawingRenderer& renderer) : renderer_(renderer) {}

  // Run inside a frame. The file has the regions of a colouring page, which also bound what the bucket fills. The
  // pixels are a guide's and lie over them: the bucket looks for its region in the drawing, and the guide cuts it.
  void SetMaskPixels(const Bytes& rgba);
  void SetMaskFileName(const std::string& name);
  const Layer* Page() const { return page_.get(); }
  const std::shared_ptr<const Image>& Guide() const { return guide_; }  // row 0 lowest; may be none
  void EraseLayerWithMask(int index, const Bytes& rgba);
  void EraseLayerWithPaths(int index, const std::vector<float>& points, const std::vector<PathInfo>& paths);

  void SetTesselationListener(HostHandler listener) { listener_ = std::move(listener); }
  // The answer to onTesselationNeeded is painted at once, while the host's rulers are set up for it.
  void SetTesselationResult(const TesselationResult& result);
  void SetCutting(bool on) { trimLasso_ = on; }

  // The outline of a lasso stroke, told by the stroke renderer; the frame draws it over the view.
  Rect AddLassoPoint(Vec2 canvasPoint);  // canvas points to show anew
  void FinishLasso();                    // asks the host for polygons and fills them into the drawing layer
  void CancelLasso();
  void DrawLassoOutline() const;

  // Grains of a fill, each turned, scaled and laid at a random place.
  void SetGrains(Layer& layer, const std::vector<FillGrain>& grains, float rotation, float scale);

  void StartFillAnimation(float x, float y);
  void PlayFillAnimation();
  void StopFillAnimation();
  bool IsFillAnimationRunning() const;  // or the bucket at work for it
  bool CoversView() const { return spread_.before != nullptr; }
  void AdvanceFillAnimation();     // a step with each frame
  void DrawFillAnimation() const;  // over the view

  void Reset();

 private:
  using Paths = std::vector<std::vector<Vec2>>;

  void UseMask(const std::shared_ptr<const Layer>& mask) const;
  void UncoverView();
  void FillPaths(const Paths& canvasPaths, const TesselationResult& how);
  Rect DrawOutline(Layer& fill, const Paths& canvasPaths, const std::string& presetFile);

  DrawingRenderer& renderer_;
  std::shared_ptr<const Layer> page_;
  std::string pageName_;
  std::shared_ptr<const Image> guide_;
  HostHandler listener_;
  bool trimLasso_ = true;
  bool asking_ = false;          // the host is being asked for polygons
  std::vector<Vec2> lassoPath_;  // canvas points
  Paths lassoOutlines_;          // as shown: a ruler may ask for several

  struct Spread {
    std::unique_ptr<Layer> before;  // the view
    Rect frame;                     // where the canvas lay in it
    Vec2 centre;                    // pixels, y from the bottom
    int step = 0;
    bool plays = false;
  } spread_;
};

// Paths that a host has sent; those that point beyond their points are left out.
std::vector<std::vector<Vec2>> PathsOf(const std::vector<float>& points, const std::vector<PathInfo>& infos);
// Adds white where the paths wind around, into the bound canvas-sized framebuffer.
void FillPolygons(const DrawingRenderer& renderer, const std::vector<std::vector<Vec2>>& canvasPaths, bool topRowFirst);
// How paint that multiplies is blended: white would leave no trace, so it lightens.
int InkMode(const Color& color);
// One of the names, which have ':' between them.
std::string PickName(const std::string& names, std::mt19937& random);

}  // namespace engine
