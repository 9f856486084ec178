#pragma once
// Paint that hasn't dried yet, and how it dries: plainly, or with darker edges like a watercolour.
//
// Finished strokes of wet tools collect in the wet layer, and their shapes in the alpha layer. They lie over the layer
// that they were drawn on and keep their own look, so that undo can bring them back under any tool. Drying lays them
// onto that layer and belongs to the undo step of the last stroke.

#include <functional>
#include <vector>

#include "engine/layers/layer_copy.h"
#include "engine/stroke/dark_edges.h"
#include "engine/stroke/stroke_look.h"

namespace engine {

class DrawingRenderer;

class WetPaint {
 public:
  explicit WetPaint(DrawingRenderer& renderer) : renderer_(renderer) {}

  struct State {
    int layer = 0;  // index of the layer under it
    Rect area;      // canvas points
    StrokeLook look;
    std::uint32_t noise = 0;  // of its dark edges: no two sheets dry alike
  };
  const State& state() const { return state_; }
  State Exchange(State other);  // for undo

  bool IsStrokeWet() const;
  bool CanJoin() const;      // whether the next stroke may be painted into it
  bool NeedsDrying() const;  // or there is paint in the colour map
  bool IsColorMapClean() const;
  bool WillDarkenEdges() const;
  bool Dry();               // queues it; whether there was anything
  void DryPendingStroke();  // at once

  // The drawing layer's paint goes where it belongs; each is one undo step. `parts` are the pixels that it covers; none
  // given: the whole dirty rectangle.
  using Parts = std::vector<DrawState::Box>;
  void ApplyStroke(const Parts& parts = {});  // onto the current layer
  void KeepStroke(const Parts& parts);        // to the wet paint

  // The shape of all wet strokes as it was before the one being drawn.
  void KeepAlphaLayer();
  void KeepAlphaLayer(DrawState::Box changed);
  void RestoreAlphaLayer(const Rect& changed);

  // Draws the layer with what floats over it: the stroke in progress, and wet paint. Draws over the scratch layer.
  // `blendDestination`: GL_ZERO replaces what is in `result`, GL_ONE_MINUS_SRC_ALPHA lays it on top.
  void DrawFloating(const Layer& layer, Layer& result, GLenum blendDestination = GL_ZERO);

  bool MakeNextSurface();                  // of those that the loaded tool's paint needs; whether one was missing
  void SetLook(const StrokeLook& look);    // the drawing layer has it now
  void Changed(const Rect& canvasPoints);  // what floats there
  Rect WithEdges(const Rect& canvasPoints) const;  // grown by as far as a change shows
  void Reset();

 private:
  void DrawParts(const Layer& target, Parts parts, const std::function<void()>& drawPart) const;
  void MakePicture();
  void UpdatePicture();
  void DrawPicture(DrawState::Box box);
  void DrawWetPaint(const Layer& target);
  void DrawStrokeInto(const Layer& wet);  // which is bound

  DrawingRenderer& renderer_;
  State state_;
  LayerCopy alphaBefore_;

  // The wet paint as it is seen and as it will dry, kept up to date where it changes: so drying is no effort, and
  // nothing jumps.
  std::unique_ptr<Layer> picture_;
  Rect outdated_;  // canvas points
  StrokeLook look_;
  DarkEdges edges_;
};

// Clears a part of a layer that was painted on; all of it for an empty rectangle.
void ClearPaint(DrawingRenderer& renderer, Layer& layer, const Rect& canvasPoints);

}  // namespace engine
